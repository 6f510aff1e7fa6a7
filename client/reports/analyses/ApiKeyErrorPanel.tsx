import { Brain, KeyRound, Settings } from 'lucide-react';
import { Link } from 'react-router';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import '../../shell/ui/signs.css';

const STEPS = [
  ['getApiKey', Brain],
  ['configureSettings', Settings],
] as const;

/** Instructions for a missing API key of the language model, or a rejected one. */
export function ApiKeyErrorPanel({ isRefused }: { isRefused: boolean }) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const trouble = isRefused ? 'apiKeyRefused' : 'apiKeyMissing';
  return (
    <div className="empty key-panel" role="alert">
      <KeyRound aria-hidden className="large" />
      <h2>{t(`ai.demandForecasting.errors.${trouble}`)}</h2>
      <p className="note">{t(`ai.demandForecasting.errors.${trouble}Desc`)}</p>
      <ol className="tray">
        {STEPS.map(([step, Icon]) => (
          <li key={step}>
            <Icon aria-hidden />
            <div>
              <strong>{t(`ai.demandForecasting.errors.${step}Title`)}</strong>
              <p className="note">{t(`ai.demandForecasting.errors.${step}Desc`)}</p>
            </div>
          </li>
        ))}
      </ol>
      {hasPermission('settings.additionalSettings', 'read') && (
        <Link className="button primary" to="/organization-settings">
          <Settings aria-hidden />
          {t('ai.demandForecasting.errors.configureApiKey')}
        </Link>
      )}
      <p className="note">{t('ai.demandForecasting.errors.footerInfo')}</p>
    </div>
  );
}
