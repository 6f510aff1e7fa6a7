import { digitsOf } from '../../../shared/money.ts';
import { currentCurrency } from '../session/session.ts';
import type { Language } from '../texts/language.ts';

/**
 * Language by whose rules quantities are written: that of the user, or always Spanish in a shop that keeps pesos, because the
 * amounts beside them are "$ 1.200" in both languages.
 */
export const quantityLanguageOf = (language: Language): Language =>
  digitsOf(currentCurrency()) > 0 ? language : 'es';
