import { useChoices } from '../../shell/records/choices.ts';
import { together } from '../../shell/records/lists.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import {
  buildFullScope,
  countChosen,
  describeScope,
  isFullScope,
  keepKnown,
  type Places,
  type ScopeSelection,
  scopeParameters,
} from './scope.ts';

const EVERYTHING: ScopeSelection = { locationIds: [], terminalIds: [] };

/** The places that a report covers. The device keeps the choice under the key of the report. */
export function useScope(key: string) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const mayChoose = hasPermission('locations', 'read') && hasPermission('posTerminals', 'read');
  const locations = useChoices<Places['locations'][number]>('/locations', { enabled: mayChoose });
  const terminals = useChoices<Places['terminals'][number]>('/pos-terminals', { enabled: mayChoose });
  const lists = together(locations, terminals);
  const places = { locations: locations.data ?? [], terminals: terminals.data ?? [] };
  // Everything is kept as such, and not as a list: it also means the terminals of next month.
  const [stored, keep] = usePersistentState(key, EVERYTHING);
  const known = lists.data ? keepKnown(stored, places) : stored;
  // Earlier versions kept everything as a list.
  const isEverything = !mayChoose || (lists.data && isFullScope(known, places));
  const chosen = isEverything ? EVERYTHING : known;
  const count = countChosen(chosen);
  return {
    lists,
    places,
    /** What is ticked. */
    selection: count === 0 ? buildFullScope(places) : chosen,
    choose: (next: ScopeSelection) => keep(isFullScope(next, places) ? EVERYTHING : next),
    /** How many places narrow the report. */
    count,
    text: describeScope(chosen, places, t),
    parameters: scopeParameters(chosen, places),
    /** False while it is not known which places there are. */
    isReady: count === 0 || !lists.isPending,
  };
}

export type Scope = ReturnType<typeof useScope>;
