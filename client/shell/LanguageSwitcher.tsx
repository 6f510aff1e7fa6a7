import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import unitedKingdom from '../../public/flags/en.svg';
import spain from '../../public/flags/es.svg';
import { toastService } from './notifications.ts';
import type { Language } from './texts/language.ts';
import { currentTexts, setLanguage, useTexts } from './texts/useTexts.ts';

const FLAGS: Record<Language, string> = { es: spain, en: unitedKingdom };

export function LanguageSwitcher() {
  const { t, language } = useTexts();
  // Shown before its texts are there: otherwise nobody could choose the other one again.
  const [chosen, choose] = useState(language);
  const speak = async (wanted: Language) => {
    choose(wanted);
    try {
      await setLanguage(wanted);
    } catch {
      choose(currentTexts().language);
      toastService.error(t('common.error'), t('requests.unreachable'));
    }
  };
  return (
    <label className="button quiet language">
      <img src={FLAGS[language]} alt="" />
      <span aria-hidden className="not-phone">
        {t(`languages.${language}`)}
      </span>
      <span aria-hidden className="phone-only">
        {language.toUpperCase()}
      </span>
      <ChevronDown aria-hidden className="small not-phone" />
      <select
        aria-label={t('settings.language')}
        value={chosen}
        onChange={event => speak(event.target.value as Language)}
      >
        <option value="es">{t('languages.es')}</option>
        <option value="en">{t('languages.en')}</option>
      </select>
    </label>
  );
}
