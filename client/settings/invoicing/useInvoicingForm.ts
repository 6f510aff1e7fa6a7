import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useNotifyingMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { refetchData } from '../../shell/records/useApiQuery.ts';
import { useStoredForm } from '../../shell/records/useStoredForm.ts';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Company } from '../company/companyForm.ts';
import {
  DIAN_NOTIFICATIONS,
  type DianSetupConfiguration,
  habilitationPreset,
  hasStoredCertificate,
  INVOICING_FIELD_GROUPS,
  nonEmptyFields,
} from './configuration.ts';
import { electronicInvoicingApi } from './electronicInvoicingApi.ts';

const KEY = ['/dian/configuration'];

/** Certificate to upload. */
interface Certificate {
  file: File | undefined;
  password: string;
}

const NO_CERTIFICATE: Certificate = { file: undefined, password: '' };

/** Contact data of the company, as default values until the configuration is saved for the first time. */
async function readContact(): Promise<DianSetupConfiguration> {
  const { email, phone, address } = (await request<Company>('/companies/current')).data;
  return nonEmptyFields({ email, phone, address });
}

/** Form state of the invoicing configuration, and the actions that store it. */
export function useInvoicingForm() {
  const { t } = useTexts();
  const mayReadCompany = usePermissions().hasPermission('company', 'read');
  const stored = useQuery({
    queryKey: KEY,
    queryFn: async () => {
      const { data = {} } = await electronicInvoicingApi.getConfiguration();
      const isSaved = data.has_certificate !== undefined;
      return isSaved || !mayReadCompany ? data : { ...(await readContact()), ...data };
    },
  });
  const { form, findChanges, readAndMerge, showStored } = useStoredForm({
    stored,
    valuesOf: settings => settings,
    empty: {} as DianSetupConfiguration,
    groups: INVOICING_FIELD_GROUPS,
  });
  const [certificate, setCertificate] = useState<Certificate>(NO_CERTIFICATE);

  const save = async () => {
    await electronicInvoicingApi.updateConfiguration(await readAndMerge());
    const current = await refetchData(stored);
    showStored(current);
    return current;
  };

  const saveInvoicingConfiguration = useNotifyingMutation<void, string>(async () => {
    await save();
    return t('invoicing.saved');
  }, DIAN_NOTIFICATIONS);

  const uploadSigningCertificate = useNotifyingMutation(async (file: File) => {
    await electronicInvoicingApi.updateConfiguration(nonEmptyFields(await readAndMerge()));
    const { data: uploaded } = await electronicInvoicingApi.uploadCertificate(file, certificate.password);
    const current = { ...(await refetchData(stored)), ...uploaded };
    if (!hasStoredCertificate(current)) throw new Error(t('invoicing.certificate.notKept'));
    queryClient.setQueryData(KEY, current);
    showStored(current);
    setCertificate(NO_CERTIFICATE);
    return t('invoicing.certificate.uploaded');
  }, DIAN_NOTIFICATIONS);

  return {
    stored,
    /** The stored settings with the user's changes. */
    settings: form.watch(),
    change: form.setValues,
    applyHabilitationPreset() {
      form.setValues(habilitationPreset);
      toastService.success(DIAN_NOTIFICATIONS.done, t('invoicing.presetApplied'));
    },
    /** Saves the user's changes, if there are any, and returns the stored settings. */
    saveChanges: () => (Object.keys(findChanges()).length > 0 ? save() : refetchData(stored)),
    resetTo: form.reset,
    saveInvoicingConfiguration,
    certificate,
    changeCertificate: (change: Partial<Certificate>) =>
      setCertificate(current => ({ ...current, ...change })),
    uploadSigningCertificate,
  };
}
