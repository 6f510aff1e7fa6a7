/*
 * Shows a company's real invoices, its issuer data and its e-mail settings in three tabs, below a
 * row of key figures. Documents and environment come from the invoicing context. The list of real
 * invoices is filtered once here and supplies both the table and its count in the figures. In any
 * environment other than PRODUCTION, a warning stands above the tabs.
 */
import { CircleCheck } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { Tabs } from '../../shell/ui/Tabs.tsx';
import { DocumentsTable } from './DocumentsTable.tsx';
import { hasOpenError, isRealInvoice } from './documents.ts';
import { MAX_DOCUMENTS } from './electronicInvoicingApi.ts';
import { InvoiceEmailSettingsCard } from './InvoiceEmailSettingsCard.tsx';
import { IssuerFields } from './IssuerFields.tsx';
import { SetupSection } from './SetupSection.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Invoices and settings of a company that has an accepted document. */
export function DianInvoicesView() {
  const { t } = useTexts();
  const { environment, documents } = useInvoicingContext();
  // Stays undefined until the documents have loaded, so that the count is blank and the table can
  // tell loading from an empty list.
  const invoices = documents.data?.filter(isRealInvoice);
  return (
    <>
      <InvoicingSums invoices={invoices?.length} />
      {environment !== 'PRODUCTION' && (
        <Notice tone="warn">
          <strong>{t('invoicing.invoices.habilitation')}</strong>
          <p>{t('invoicing.invoices.habilitationNote')}</p>
        </Notice>
      )}
      <Tabs
        label={t('invoicing.title')}
        look="tabs"
        panel="parts"
        tabs={[
          {
            name: 'invoices',
            text: t('invoicing.invoices.tabs.invoices'),
            content: (
              <SetupSection
                layout="table"
                title={t('invoicing.invoices.real')}
                note={t('invoicing.documents.shown', { max: MAX_DOCUMENTS })}
              >
                <DocumentsTable kind="invoices" rows={invoices} />
              </SetupSection>
            ),
          },
          {
            name: 'company',
            text: t('invoicing.invoices.tabs.company'),
            content: (
              <SetupSection layout="form" title={t('invoicing.invoices.company')}>
                <IssuerFields />
              </SetupSection>
            ),
          },
          { name: 'email', text: t('invoicing.invoices.tabs.email'), content: <InvoiceEmailSettingsCard /> },
        ]}
      />
    </>
  );
}

/**
 * Gets the number of invoices from the parent but reads the documents itself, because the count of
 * failures covers more than the real invoices.
 */
function InvoicingSums({ invoices }: { invoices: number | undefined }) {
  const { t } = useTexts();
  const { environment, documents } = useInvoicingContext();
  // The authorization is a fixed text, not a check: the view is meant for companies that already
  // have an accepted document. The last figure goes through all loaded documents, tests included,
  // and counts a document once even if several conditions hold. One with an open error and a
  // credit note due adds 1, not 2. It can therefore exceed the number of real invoices.
  return (
    <dl className="sums">
      <div>
        <dt className="note">{t('invoicing.invoices.authorization')}</dt>
        <dd className="good">
          <CircleCheck aria-hidden className="small" /> {t('invoicing.invoices.authorized')}
        </dd>
      </div>
      <div>
        <dt className="note">{t('invoicing.invoices.environment')}</dt>
        <dd>{t(`invoicing.environments.${environment}`)}</dd>
      </div>
      <div>
        <dt className="note">{t('invoicing.invoices.real')}</dt>
        <dd>{invoices}</dd>
      </div>
      <div>
        <dt className="note">{t('invoicing.invoices.failed')}</dt>
        <dd>
          {
            documents.data?.filter(each => hasOpenError(each) || each.credit_note_due || each.new_invoice_due)
              .length
          }
        </dd>
      </div>
    </dl>
  );
}
