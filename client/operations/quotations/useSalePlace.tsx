/*
 * Keeps the location and terminal chosen for selling a quotation and supplies the two fields that
 * change them. Three queries feed it: the place that the server proposes, the locations and the
 * terminals. Once they are read, the proposal or a computed default becomes the initial state. On
 * each render the choice is compared with the terminals that exist now, and `place` is returned
 * only if it still holds.
 */
import type { findTerminalForCreditSale } from '../../../server/services/sales/quotationService.ts';
import type { Location } from '../../catalog/catalogTypes.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useLoadedState } from '../../shell/records/useLoadedState.ts';
import { useApiSnapshot } from '../../shell/records/useSnapshot.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import type { Terminal } from '../terminalTypes.ts';

interface Place {
  location_id?: number | undefined;
  /** Undefined at a location without terminals. */
  terminal_id?: number | undefined;
}

/**
 * Location and terminal that sell a quotation, with their fields. Initially a place where that is possible. If the
 * terminal is deleted meanwhile, the user has to choose another one.
 */
export function useSalePlace(quotationPath: string) {
  const { t } = useTexts();
  const possible = useApiSnapshot<ResponseData<typeof findTerminalForCreditSale>>(`${quotationPath}/place`);
  const locations = useChoices<Location>('/locations');
  const terminals = useChoices<Terminal>('/pos-terminals');
  const reading = combineQueries(possible, locations, terminals);
  // Gives an empty list while the terminals are loading and for a location that has none.
  const terminalsAt = (location?: number) =>
    terminals.data?.filter(({ location_id }) => location_id === location) ?? [];
  // Choosing another location goes through here too, so a terminal of the previous location is
  // never carried along.
  const firstPlaceAt = (location_id?: number): Place => ({
    location_id,
    terminal_id: terminalsAt(location_id)[0]?.terminal_id,
  });
  // Prefers the first location with a terminal, then the first location at all; undefined if there
  // are none.
  const defaultLocation =
    locations.data?.find(({ location_id }) => terminalsAt(location_id).length > 0) ?? locations.data?.[0];
  // Undefined until all queries have data, because a default computed from a partial list could
  // pick the wrong location. The fallback `{}` lets the code below read both ids meanwhile.
  const [place = {}, setPlace] = useLoadedState<Place>(
    reading.data ? (possible.data ?? firstPlaceAt(defaultLocation?.location_id)) : undefined,
  );
  const { location_id, terminal_id } = place;
  const terminalsHere = terminalsAt(location_id);
  const terminal = terminalsHere.find(each => each.terminal_id === terminal_id);
  const fields = (
    <>
      <SelectField
        isWhole
        label={t('quotations.location')}
        value={location_id}
        onChange={({ target }) => setPlace(firstPlaceAt(Number(target.value)))}
      >
        {location_id === undefined && <option value="">{t('quotations.chooseLocation')}</option>}
        <Options of={locations.data?.map(({ location_id, name }) => [location_id, name])} />
      </SelectField>
      <SelectField
        isWhole
        label={t('quotations.terminal')}
        {...(terminalsHere.length === 0 && { disabled: true, note: t('quotations.noTerminalNote') })}
        value={terminal?.terminal_id ?? ''}
        onChange={({ target }) => setPlace({ location_id, terminal_id: Number(target.value) })}
      >
        {!terminal && (
          <option value="">
            {t(terminalsHere.length > 0 ? 'quotations.chooseTerminal' : 'quotations.noTerminal')}
          </option>
        )}
        <Options of={terminalsHere.map(({ terminal_id, terminal_name }) => [terminal_id, terminal_name])} />
      </SelectField>
    </>
  );
  // Both sides are undefined at a location without terminals, so that place is accepted. If
  // terminal 5 was chosen and is gone from the list, 5 is compared with undefined and the place is
  // withheld.
  const isKnown = location_id !== undefined && terminal_id === terminal?.terminal_id;
  return { reading, place: isKnown ? place : undefined, fields };
}
