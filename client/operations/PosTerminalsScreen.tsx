/*
 * Renders a searchable list of point-of-sale terminals as cards, together with the dialogs that
 * are opened from it. A single `open` state decides which dialog is mounted: a card reports only
 * the name of the dialog, and the screen adds the terminal it belongs to. Closing a dialog clears
 * that state, which unmounts it. The rows are requested with a page size of 12 and drawn here,
 * while the rest of the list result goes to the surrounding card and its search box.
 */
import { MonitorSmartphone } from 'lucide-react';
import { useState } from 'react';
import { useList } from '../shell/records/lists.ts';
import { RecordRemoval } from '../shell/records/RecordRemoval.tsx';
import { recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { ListCard, SearchBox } from '../shell/ui/ListCard.tsx';
import { AddButton } from '../shell/ui/ResponsiveButton.tsx';
import { Empty, Failure, Skeleton } from '../shell/ui/Signs.tsx';
import { PosTerminalModal } from './PosTerminalModal.tsx';
import { REGISTER_ACCESS_OPTIONS } from './registerAccessOptions.ts';
import { TerminalAccessDialog } from './TerminalAccessDialog.tsx';
import { TerminalCard } from './TerminalCard.tsx';
import type { Terminal } from './terminalTypes.ts';
import './terminals.css';

const PATH = '/pos-terminals';
/**
 * The terminal is absent when the add button opens 'edit', and the modal then gets an undefined
 * id. The other two dialogs need a terminal and are not rendered without one.
 */
type OpenDialog = { dialog: 'edit' | 'access' | 'remove'; terminal?: Terminal };

export default function PosTerminalsScreen() {
  const { t } = useTexts();
  const [open, setOpen] = useState<OpenDialog>();
  // Kept here because the modal unmounts when it closes. The choice therefore carries over to the
  // next terminal that is edited, until the screen itself unmounts.
  const [isAdvanced, setAdvanced] = useState(false);
  const rights = useRights('posTerminals', { offers: ['locations', 'paymentMethods'] });
  const { rows, ...list } = useList<Terminal>(PATH, { parameters: { sortBy: 'terminal_id' }, pageSize: 12 });
  const close = () => setOpen(undefined);
  // Is `false` without the right to create, which React renders as nothing, so the same value can
  // serve the header and the empty list.
  const addButton = rights.create && (
    <AddButton label={t('posTerminals.addTerminal')} onClick={() => setOpen({ dialog: 'edit' })} />
  );

  return (
    <ListCard
      title={t('posTerminals.title')}
      noun="posTerminals"
      list={list}
      action={addButton}
      tools={<SearchBox search={list.search} label={t('posTerminals.searchPlaceholder')} />}
    >
      {!rows.data && rows.error && <Failure of={rows} />}
      {rows.data?.length === 0 && (
        <Empty
          icon={MonitorSmartphone}
          title={t(list.isNarrowed ? 'posTerminals.noTerminalsSearch' : 'posTerminals.noTerminals')}
          action={!list.isNarrowed && addButton}
        >
          {!list.isNarrowed && t(rights.create ? 'posTerminals.emptyNote' : 'posTerminals.noneForYou')}
        </Empty>
      )}
      <ul className="parted terminals" aria-busy={rows.isPending}>
        {rows.isPending &&
          [1, 2, 3].map(key => (
            <li key={key}>
              <Skeleton width="60%" />
              <Skeleton width="40%" />
            </li>
          ))}
        {rows.data?.toSorted(activeFirst).map(terminal => (
          <TerminalCard
            key={terminal.terminal_id}
            terminal={terminal}
            rights={rights}
            onOpen={dialog => setOpen({ dialog, terminal })}
          />
        ))}
      </ul>
      {open?.dialog === 'edit' && (
        <PosTerminalModal
          id={open.terminal?.terminal_id}
          isAdvanced={isAdvanced}
          onAdvanced={setAdvanced}
          onClose={close}
        />
      )}
      {open?.dialog === 'access' && open.terminal && (
        <TerminalAccessDialog terminal={open.terminal} access={REGISTER_ACCESS_OPTIONS} onClose={close} />
      )}
      {open?.dialog === 'remove' && open.terminal && (
        <RecordRemoval
          path={PATH}
          id={open.terminal.terminal_id}
          name={open.terminal.display_name}
          texts={recordTexts(t, 'posTerminals')}
          onClose={close}
        />
      )}
    </ListCard>
  );
}

/**
 * As text, 'ACTIVE' sorts before 'INACTIVE', and equal statuses put the higher id first. Active 3,
 * inactive 9 and active 7 become 7, 3, 9. Only the rows already loaded are ordered this way.
 */
const activeFirst = (a: Terminal, b: Terminal) =>
  a.status.localeCompare(b.status) || b.terminal_id - a.terminal_id;
