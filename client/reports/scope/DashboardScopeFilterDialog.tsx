/*
 * Lets the user tick locations and their terminals, and passes each change to `choose` at once.
 * Applying therefore only closes the dialog, whereas cancelling first writes back the selection
 * from the time of opening. The list of places mounts only once they have loaded, and from then on
 * it keeps its own ticks beside the stored selection.
 */
import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Checkbox } from '../../shell/ui/Choices.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { LoadingOrFailure } from '../../shell/ui/Signs.tsx';
import { buildFullScope, countChosen, describeScope, isFullScope, updateSelection } from './scope.ts';
import type { Scope } from './useScope.ts';
import './scope.css';

interface ScopeDialogProps {
  scope: Scope;
  onClose: () => void;
}

/**
 * With `numeric`, "Caja 2" comes before "Caja 10"; plain text order would reverse them.
 */
const byName = new Intl.Collator('es', { numeric: true }).compare;

/** Dialog to select the places that a report covers. Each change updates the report behind it immediately. */
export function DashboardScopeFilterDialog({ scope, onClose }: ScopeDialogProps) {
  const { t } = useTexts();
  const { lists, selection, choose } = scope;
  // The state has no setter, so it keeps the selection of the first render while `choose` changes
  // the one in `scope`.
  const [before] = useState(selection);
  const cancel = () => {
    // Before the places have loaded nothing could be ticked, so there is nothing to undo. Besides,
    // `choose` compares with the known places: while there are none, each selection passes for a
    // full one and would be stored as everything.
    if (lists.data) choose(before);
    onClose();
  };
  return (
    <Dialog
      title={t('scope.title')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={cancel}>{t('common.cancel')}</Button>
          <Button kind="primary" onClick={onClose}>
            {t('scope.apply')}
          </Button>
        </>
      }
    >
      {lists.data ? <ScopeChoice {...scope} /> : <LoadingOrFailure of={lists} />}
    </Dialog>
  );
}

function ScopeChoice({ places, selection, choose }: Scope) {
  const { t } = useTexts();
  // The report treats an empty selection as all places. Local state keeps the last place unticked here.
  const [ticked, setTicked] = useState(selection);
  const change = (next: typeof selection) => {
    setTicked(next);
    choose(next);
  };
  const isFull = isFullScope(ticked, places);
  const locations = places.locations
    .map(location => ({
      ...location,
      terminals: places.terminals
        .filter(({ location_id }) => location_id === location.location_id)
        .toSorted((a, b) => byName(a.terminal_name, b.terminal_name)),
    }))
    .toSorted((a, b) => byName(a.name, b.name));
  return (
    <>
      <div className="scope-summary form-head tray">
        <div>
          <p className="strong">{describeScope(ticked, places, t)}</p>
          <p className="note">
            {isFull ? t('scope.isFull') : t('scope.chosen', { count: countChosen(ticked) })}
          </p>
        </div>
        {!isFull && <Button onClick={() => change(buildFullScope(places))}>{t('common.all')}</Button>}
      </div>
      <ul className="scope-places">
        {locations.map(location => {
          const { location_id, name, terminals } = location;
          // `updateSelection` lists a location only while all its terminals are ticked. With two
          // of three ticked, the location is missing from `locationIds`, so its box is mixed, and
          // ticking it adds the third. A location without terminals can be ticked too, because
          // `every` holds for an empty list.
          const isTicked = ticked.locationIds.includes(location_id);
          const isChosen = ({ terminal_id }: (typeof terminals)[number]) =>
            ticked.terminalIds.includes(terminal_id);
          return (
            <li key={location_id}>
              <Checkbox
                label={name}
                note={t('scope.terminals', { count: terminals.length })}
                checked={isTicked}
                isMixed={!isTicked && terminals.some(isChosen)}
                onChange={({ target }) =>
                  change(updateSelection(ticked, location, terminals, target.checked))
                }
              />
              {terminals.map(terminal => (
                <Checkbox
                  key={terminal.terminal_id}
                  label={terminal.terminal_name}
                  checked={isChosen(terminal)}
                  onChange={({ target }) =>
                    change(updateSelection(ticked, location, [terminal], target.checked))
                  }
                />
              ))}
            </li>
          );
        })}
      </ul>
    </>
  );
}
