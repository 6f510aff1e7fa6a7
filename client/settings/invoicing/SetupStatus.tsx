import { ChevronRight } from 'lucide-react';
import { flushSync } from 'react-dom';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge, Notice } from '../../shell/ui/Signs.tsx';
import { hasStoredCertificate, type MissingInvoicingField } from './configuration.ts';
import { hasOpenError } from './documents.ts';
import { SetupSection } from './SetupSection.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

const MAX_SHOWN_FIELDS = 8;

/** Progress of the setup, and the last error. */
export function SetupStatus() {
  const { t } = useTexts();
  const { settings, environment, missing, isReady, documents, lastError } = useInvoicingContext();
  const failed = documents.data?.filter(hasOpenError).length ?? 0;
  return (
    <div className="parts">
      <SetupSection title={t('invoicing.status.title')}>
        <div className="with-sign">
          {isReady ? (
            <Badge tone="good">{t('invoicing.status.ready')}</Badge>
          ) : (
            <Badge tone="bad">{t('invoicing.status.missing', { count: missing.length })}</Badge>
          )}
          <Badge>{environment}</Badge>
          <Badge>
            {t(`invoicing.status.${hasStoredCertificate(settings) ? 'hasCertificate' : 'noCertificate'}`)}
          </Badge>
          {failed > 0 && <Badge tone="bad">{t('invoicing.status.failed', { count: failed })}</Badge>}
        </div>
        {isReady ? (
          <Notice tone="good">
            <strong>{t('invoicing.status.complete')}</strong>
            <p>{t('invoicing.status.completeNote')}</p>
          </Notice>
        ) : (
          <MissingFields />
        )}
      </SetupSection>
      <SetupSection title={t('invoicing.status.lastError')}>
        {lastError ? <LastError /> : <p className="note">{t('invoicing.status.noError')}</p>}
      </SetupSection>
    </div>
  );
}

export function LastError() {
  const { t } = useTexts();
  return (
    <Notice tone="bad">
      <strong>{t('invoicing.actionRequired')}</strong>
      <p>{useInvoicingContext().lastError}</p>
    </Notice>
  );
}

/** Missing fields. Each one links to its control. */
function MissingFields() {
  const { t } = useTexts();
  const { missing, goTo } = useInvoicingContext();
  const fix = ({ field, fixStep }: MissingInvoicingField) => {
    flushSync(() => goTo(fixStep));
    document.getElementsByName(field)[0]?.focus();
  };
  const more = missing.length - MAX_SHOWN_FIELDS;
  return (
    <ul className="missing">
      {missing.slice(0, MAX_SHOWN_FIELDS).map(item => (
        <li key={item.field}>
          <button type="button" onClick={() => fix(item)}>
            {t(`invoicing.fields.${item.field}`)}
            <span className="note">{t('invoicing.status.fix')}</span>
            <ChevronRight aria-hidden className="small" />
          </button>
        </li>
      ))}
      {more > 0 && <li className="note">{t('invoicing.status.missingMore', { count: more })}</li>}
    </ul>
  );
}
