import { CircleCheck } from 'lucide-react';
import { useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { DocumentsTable } from './DocumentsTable.tsx';
import { hasFailed, isRealInvoice } from './documents.ts';
import { InvoiceEmailSettingsCard } from './InvoiceEmailSettingsCard.tsx';
import { IssuerFields } from './IssuerFields.tsx';
import { Part } from './Part.tsx';
import { Tab } from './Tab.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

const TABS = ['invoices', 'company', 'email'] as const;

/** What a company sees whose documents the tax authority accepts. */
export function DianInvoicesView() {
  const { t } = useTexts();
  const { form, documents } = useInvoicing();
  const [open, setOpen] = useState<(typeof TABS)[number]>('invoices');
  const invoices = documents.data?.filter(isRealInvoice);
  const isProduction = form.environment === 'PRODUCTION';
  return (
    <>
      <InvoicingSums invoices={invoices?.length} />
      {!isProduction && (
        <Notice tone="warn">
          <strong>{t('invoicing.invoices.habilitation')}</strong>
          <p>{t('invoicing.invoices.habilitationNote')}</p>
        </Notice>
      )}
      <div className="tabs" role="tablist" aria-label={t('invoicing.title')}>
        {TABS.map(tab => (
          <Tab key={tab} isOpen={tab === open} onClick={() => setOpen(tab)}>
            {t(`invoicing.invoices.tabs.${tab}`)}
          </Tab>
        ))}
      </div>
      <div className="parts" role="tabpanel" aria-label={t(`invoicing.invoices.tabs.${open}`)}>
        {open === 'invoices' && (
          <Part hasTable title={t('invoicing.invoices.real')}>
            <DocumentsTable kind="invoices" rows={invoices} />
          </Part>
        )}
        {open === 'company' && (
          <Part isWhole title={t('invoicing.invoices.company')}>
            <IssuerFields />
          </Part>
        )}
        {open === 'email' && <InvoiceEmailSettingsCard />}
      </div>
    </>
  );
}

function InvoicingSums({ invoices }: { invoices: number | undefined }) {
  const { t } = useTexts();
  const { form, documents } = useInvoicing();
  const environment = form.environment === 'PRODUCTION' ? 'PRODUCTION' : 'HABILITATION';
  return (
    <dl className="sums">
      <div>
        <dt>{t('invoicing.invoices.authorization')}</dt>
        <dd className="good">
          <CircleCheck aria-hidden className="small" /> {t('invoicing.invoices.authorized')}
        </dd>
      </div>
      <div>
        <dt>{t('invoicing.invoices.environment')}</dt>
        <dd>{t(`invoicing.environments.${environment}`)}</dd>
      </div>
      <div>
        <dt>{t('invoicing.invoices.real')}</dt>
        <dd>{invoices}</dd>
      </div>
      <div>
        <dt>{t('invoicing.invoices.failed')}</dt>
        <dd>{documents.data?.filter(hasFailed).length}</dd>
      </div>
    </dl>
  );
}
