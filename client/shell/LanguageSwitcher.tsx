import { ChevronDown } from 'lucide-react';
import type { ChangeEvent } from 'react';
import unitedKingdom from '../../public/flags/en.svg';
import spain from '../../public/flags/es.svg';
import { toastService } from './notifications.ts';
import type { Language } from './texts/language.ts';
import { currentTexts, setLanguage, useTexts } from './texts/useTexts.ts';
import './languageSwitcher.css';

const FLAGS: Record<Language, string> = { es: spain, en: unitedKingdom };

export function LanguageSwitcher() {
  const { t, language } = useTexts();
  // The new choice shows before its texts are loaded, so that the user can go back to the other language.
  const changeLanguage = async ({ target }: ChangeEvent<HTMLSelectElement>) => {
    try {
      await setLanguage(target.value as Language);
    } catch {
      target.value = currentTexts().language;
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
      <select aria-label={t('settings.language')} defaultValue={language} onChange={changeLanguage}>
        <option value="es">{t('languages.es')}</option>
        <option value="en">{t('languages.en')}</option>
      </select>
    </label>
  );
}
