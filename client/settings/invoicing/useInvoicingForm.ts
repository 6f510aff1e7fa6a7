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
  const { form, typed, take, settle } = useStoredForm<DianSetupConfiguration, DianSetupConfiguration>({
    stored,
    valuesOf: configuration => configuration,
    empty: {},
    groups: INVOICING_FIELD_GROUPS,
  });
  const [certificate, setCertificate] = useState<Certificate>(NO_CERTIFICATE);

  const store = async () => {
    await electronicInvoicingApi.updateConfiguration(await take());
    const current = await refetchData(stored);
    settle(current);
    return current;
  };

  const saveInvoicingConfiguration = useNotifyingMutation<void, string>(async () => {
    await store();
    return t('invoicing.saved');
  }, DIAN_NOTIFICATIONS);

  const uploadSigningCertificate = useNotifyingMutation(async (file: File) => {
    await electronicInvoicingApi.updateConfiguration(nonEmptyFields(await take()));
    const { data: uploaded } = await electronicInvoicingApi.uploadCertificate(file, certificate.password);
    const current = { ...(await refetchData(stored)), ...uploaded };
    if (!hasStoredCertificate(current)) throw new Error(t('invoicing.certificate.notKept'));
    queryClient.setQueryData(KEY, current);
    settle(current);
    setCertificate(NO_CERTIFICATE);
    return t('invoicing.certificate.uploaded');
  }, DIAN_NOTIFICATIONS);

  return {
    stored,
    form: form.watch(),
    change: form.setValues,
    applyHabilitationPreset() {
      form.setValues(habilitationPreset);
      toastService.success(DIAN_NOTIFICATIONS.done, t('invoicing.presetApplied'));
    },
    /** Returns the stored configuration, after saving typed changes. */
    readStored: () => (Object.keys(typed()).length > 0 ? store() : refetchData(stored)),
    forgetTyped: form.reset,
    saveInvoicingConfiguration,
    certificate,
    changeCertificate: (change: Partial<Certificate>) =>
      setCertificate(current => ({ ...current, ...change })),
    uploadSigningCertificate,
  };
}
