import { useMutation, useQuery } from '@tanstack/react-query';
import { createContext, useContext, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { readNow } from '../../shell/records/useReading.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DIAN_WORDS, type InvoicingStep, missingInvoicingFields } from './configuration.ts';
import { electronicInvoicingApi } from './electronicInvoicingApi.ts';
import { useInvoicingDocuments } from './useInvoicingDocuments.ts';
import { useInvoicingForm } from './useInvoicingForm.ts';

/** Everything about the electronic invoices of a company that its screen shows and does. */
export function useInvoicingSetup() {
  const { explain } = useTexts();
  const [step, goTo] = useState<InvoicingStep>('company');
  const form = useInvoicingForm();
  const work = useInvoicingDocuments(form);
  const catalog = useQuery({
    queryKey: ['/dian/catalogs/divipola'],
    queryFn: electronicInvoicingApi.getDivipolaCatalog,
  });
  /** Shows what is stored, and only that. */
  const loadInvoicingSetup = useMutation({
    mutationFn: async () => {
      const [configuration] = await Promise.all([readNow(form.stored), readNow(work.documents)]);
      form.forgetTyped(configuration);
      void catalog.refetch();
    },
    onError: ({ message }) => toastService.error(DIAN_WORDS.failed, message),
  });
  const deeds = [
    loadInvoicingSetup,
    form.saveInvoicingConfiguration,
    form.uploadSigningCertificate,
    work.createTestDocument,
    work.runDocumentAction,
    work.checkZipKeyStatus,
  ];
  const [last] = deeds.toSorted((one, other) => other.submittedAt - one.submittedAt);
  const missing = missingInvoicingFields(form.form);
  return {
    ...form,
    ...work,
    /** Empty until it has come, and where nobody can give it. */
    catalog: catalog.data ?? [],
    environment: form.form.environment === 'PRODUCTION' ? ('PRODUCTION' as const) : ('HABILITATION' as const),
    missing,
    isReady: missing.length === 0,
    lastError: last?.error?.message ?? explain(form.form.last_error ?? ''),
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
