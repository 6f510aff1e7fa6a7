import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import {
  buildFullScope,
  countChosen,
  describeSelection,
  isFullScope,
  type Places,
  reconcileSelection,
  type ScopeSelection,
  scopeParameters,
} from './scope.ts';

const EVERYTHING: ScopeSelection = { locationIds: [], terminalIds: [] };

/** Places that a report covers. The device stores the selection under `key`. */
export function useScope(key: string) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const mayChoose = hasPermission('locations', 'read') && hasPermission('posTerminals', 'read');
  const locations = useChoices<Places['locations'][number]>('/locations', { enabled: mayChoose });
  const terminals = useChoices<Places['terminals'][number]>('/pos-terminals', { enabled: mayChoose });
  const lists = combineQueries(locations, terminals);
  const places = { locations: locations.data ?? [], terminals: terminals.data ?? [] };
  // A full selection is stored as an empty one, so that it includes terminals that are added later.
  const [stored, storeSelection] = usePersistentState(key, EVERYTHING);
  const known = lists.data ? reconcileSelection(stored, places) : stored;
  // Earlier versions stored a full selection as a list. The only place that is left is a full selection, too.
  const isOnlyPlace = places.locations.length <= 1 && places.terminals.length <= 1;
  const isEverything = !mayChoose || (lists.data && (isOnlyPlace || isFullScope(known, places)));
  const chosen = isEverything ? EVERYTHING : known;
  const count = countChosen(chosen);
  return {
    mayChoose,
    lists,
    places,
    /** Ticked places of the dialog. */
    selection: count === 0 ? buildFullScope(places) : chosen,
    choose: (next: ScopeSelection) => storeSelection(isFullScope(next, places) ? EVERYTHING : next),
    /** Number of selected places; 0 if the report covers all. */
    count,
    text: describeSelection(chosen, places, t),
    parameters: scopeParameters(chosen, places),
    /** False while a stored selection cannot be checked, because the places are loading. */
    isReady: count === 0 || !lists.isPending,
  };
}

export type Scope = ReturnType<typeof useScope>;
