import type { Terminal } from '../../operations/terminalTypes.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { addedGoods, type PosTab } from '../bill/posTab.ts';
import type { TerminalState } from '../register/useTerminalState.ts';
import { readNearestTill } from '../till.ts';

/**
 * Note for an account of another till: its money belongs to that till, and its goods are taken from the location there, if
 * the user works at another one.
 */
export function useOtherTillNote(isOtherTill: boolean, account: PosTab, { name, location }: TerminalState) {
  const { t } = useTexts();
  const nearest = readNearestTill();
  // Read with the screen, because a sentence that appears later would move the buttons below it.
  const isKnown = isOtherTill && nearest !== null;
  const here = useApiQuery<Terminal>(`/pos-terminals/${nearest}`, { enabled: isKnown }).data;
  if (!isOtherTill || !name) return undefined;
  const takesGoods = addedGoods(account).length > 0 && here && here.location_id !== location?.location_id;
  const note = t('checkout.otherTill', { till: name });
  return takesGoods ? `${note} ${t('checkout.otherLocation', { location: location?.name })}` : note;
}
