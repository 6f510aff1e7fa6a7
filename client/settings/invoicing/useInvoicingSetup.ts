import { useQuery } from '@tanstack/react-query';
import { createContext, useContext, useState } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type InvoicingStep, missingInvoicingFields } from './configuration.ts';
import { electronicInvoicingApi } from './electronicInvoicingApi.ts';
import { useInvoicingDocuments } from './useInvoicingDocuments.ts';
import { readNow, useInvoicingForm } from './useInvoicingForm.ts';
import { useTask } from './useTask.ts';

/** Everything about the electronic invoices of a company that its screen shows and does. */
export function useInvoicingSetup() {
  const { explain } = useTexts();
  const [failure, showError] = useState<string>();
  const [step, goTo] = useState<InvoicingStep>('company');
  const form = useInvoicingForm(showError);
  const work = useInvoicingDocuments(showError, form);
  const catalog = useQuery({
    queryKey: ['/dian/catalogs/divipola'],
    queryFn: electronicInvoicingApi.getDivipolaCatalog,
  });
  const loadInvoicingSetup = useTask(showError, async () => {
    await Promise.all([readNow(form.stored), readNow(work.documents)]);
    form.forgetEdits();
    void catalog.refetch();
    return undefined;
  });
  const missing = missingInvoicingFields(form.form);
  return {
    ...form,
    ...work,
    /** Empty until it has come, and where nobody can give it. */
    catalog: catalog.data ?? [],
    environment: form.form.environment === 'PRODUCTION' ? ('PRODUCTION' as const) : ('HABILITATION' as const),
    missing,
    isReady: missing.length === 0,
    lastError: failure ?? explain(form.form.last_error ?? ''),
    step,
    goTo,
    loadInvoicingSetup,
    isBusy: [form.saveInvoicingConfiguration, form.uploadSigningCertificate, work.createTestDocument].some(
      deed => deed.isPending,
    ),
  };
}

const Context = createContext<ReturnType<typeof useInvoicingSetup> | undefined>(undefined);
export const InvoicingProvider = Context.Provider;

/** The one set-up that every part of the screen works on. */
export function useInvoicing() {
  const setup = useContext(Context);
  if (!setup) throw new Error('This part belongs into the invoicing set-up');
  return setup;
}
