import { Languages } from 'lucide-react';
import type { Language } from './texts/language.ts';
import { setLanguage, useTexts } from './texts/useTexts.ts';

export function LanguageSwitcher() {
  const { t, language } = useTexts();
  return (
    <label className="button quiet language">
      <Languages aria-hidden />
      <select
        aria-label={t('settings.language')}
        value={language}
        onChange={event => setLanguage(event.target.value as Language)}
      >
        <option value="es">{t('languages.es')}</option>
        <option value="en">{t('languages.en')}</option>
      </select>
    </label>
  );
}
