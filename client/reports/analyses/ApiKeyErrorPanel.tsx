import { Brain, KeyRound, type LucideIcon, Settings } from 'lucide-react';
import { Link } from 'react-router';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';

/** What to do when the language model has no key of the company, or does not accept it. */
export function ApiKeyErrorPanel({ isRefused }: { isRefused: boolean }) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  return (
    <div className="empty key-panel" role="alert">
      <KeyRound aria-hidden className="large" />
      <h2>{t(`ai.demandForecasting.errors.${isRefused ? 'apiKeyRefused' : 'apiKeyMissing'}`)}</h2>
      <p className="note">
        {t(`ai.demandForecasting.errors.${isRefused ? 'apiKeyRefusedDesc' : 'apiKeyMissingDesc'}`)}
      </p>
      <ol>
        <Step
          icon={Brain}
          title={t('ai.demandForecasting.errors.getApiKeyTitle')}
          note={t('ai.demandForecasting.errors.getApiKeyDesc')}
        />
        <Step
          icon={Settings}
          title={t('ai.demandForecasting.errors.configureSettingsTitle')}
          note={t('ai.demandForecasting.errors.configureSettingsDesc')}
        />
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

function Step({ icon: Icon, title, note }: { icon: LucideIcon; title: string; note: string }) {
  return (
    <li>
      <Icon aria-hidden />
      <div>
        <strong>{title}</strong>
        <p className="note">{note}</p>
      </div>
    </li>
  );
}
