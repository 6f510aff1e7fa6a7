import { useMutation, useQuery } from '@tanstack/react-query';
import { createContext, useContext, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { refetchData } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DIAN_NOTIFICATIONS, type InvoicingStep, missingInvoicingFields } from './configuration.ts';
import { electronicInvoicingApi } from './electronicInvoicingApi.ts';
import { useInvoicingDocuments } from './useInvoicingDocuments.ts';
import { useInvoicingForm } from './useInvoicingForm.ts';

/** State and actions of the electronic invoicing screen. */
export function useInvoicingSetup() {
  const { explain } = useTexts();
  const [step, goTo] = useState<InvoicingStep>('company');
  const form = useInvoicingForm();
  const { settings } = form;
  const work = useInvoicingDocuments(form);
  const catalog = useQuery({
    queryKey: ['/dian/catalogs/divipola'],
    queryFn: electronicInvoicingApi.getDivipolaCatalog,
  });
  /** Reloads the stored configuration and discards typed changes. */
  const loadInvoicingSetup = useMutation({
    mutationFn: async () => {
      const [stored] = await Promise.all([refetchData(form.stored), refetchData(work.documents)]);
      form.resetTo(stored);
      void catalog.refetch();
    },
    onError: ({ message }) => toastService.error(DIAN_NOTIFICATIONS.failed, message),
  });
  const mutations = [
    loadInvoicingSetup,
    form.saveInvoicingConfiguration,
    form.uploadSigningCertificate,
    work.createTestDocument,
    work.runDocumentAction,
    work.checkZipKeyStatus,
  ];
  const [last] = mutations.toSorted((one, other) => other.submittedAt - one.submittedAt);
  const missing = missingInvoicingFields(settings);
  return {
    ...form,
    ...work,
    /** Empty while it is loading, or if it is not available. */
    catalog: catalog.data ?? [],
    environment: settings.environment === 'PRODUCTION' ? ('PRODUCTION' as const) : ('HABILITATION' as const),
    missing,
    isReady: missing.length === 0,
    lastError: last?.error?.message ?? explain(settings.last_error ?? ''),
    step,
    goTo,
    loadInvoicingSetup,
    isBusy: [form.saveInvoicingConfiguration, form.uploadSigningCertificate, work.createTestDocument].some(
      mutation => mutation.isPending,
    ),
  };
}

const Context = createContext<ReturnType<typeof useInvoicingSetup> | undefined>(undefined);
export const InvoicingProvider = Context.Provider;

/** State that all parts of the electronic invoicing screen share. */
export function useInvoicingContext() {
  const setup = useContext(Context);
  if (!setup) throw new Error('This part belongs into the invoicing set-up');
  return setup;
}
