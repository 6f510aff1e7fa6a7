import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { queryClient } from '../../shell/queryClient.ts';
import { request } from '../../shell/session/api.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Company } from '../company/companyForm.ts';
import {
  type DianSetupConfiguration,
  habilitationPreset,
  hasStoredCertificate,
  nonEmptyFields,
} from './configuration.ts';
import { electronicInvoicingApi } from './electronicInvoicingApi.ts';
import { announce, useTask } from './useTask.ts';

const KEY = ['/dian/configuration'];

export async function readNow<Data>(reading: UseQueryResult<Data>): Promise<Data> {
  const { data } = await reading.refetch({ throwOnError: true });
  return data as Data;
}

/** What somebody is about to upload. */
interface Certificate {
  file: File | undefined;
  password: string;
}

const NO_CERTIFICATE: Certificate = { file: undefined, password: '' };

/** How the company is reached. The set-up stores it there, too. */
async function readContact(): Promise<DianSetupConfiguration> {
  const { email, phone, address } = (await request<Company>('/companies/current')).data;
  return nonEmptyFields({ email, phone, address });
}

/** What is stored of the set-up, and what has been typed since. */
export function useInvoicingForm(showError: (message: string | undefined) => void) {
  const { t } = useTexts();
  const mayReadCompany = usePermissions().hasPermission('company', 'read');
  const stored = useQuery({
    queryKey: KEY,
    queryFn: async () => {
      const { data = {} } = await electronicInvoicingApi.getConfiguration();
      const isSaved = data.has_certificate !== undefined;
      return isSaved || !mayReadCompany ? data : { ...(await readContact()), ...data };
    },
    gcTime: 0,
  });
  const [edits, setEdits] = useState<DianSetupConfiguration>({});
  const [certificate, setCertificate] = useState<Certificate>(NO_CERTIFICATE);
  const form: DianSetupConfiguration = { ...stored.data, ...edits };
  const change = (fields: DianSetupConfiguration) => setEdits(current => ({ ...current, ...fields }));

  const store = async () => {
    await electronicInvoicingApi.updateConfiguration(form);
    const current = await readNow(stored);
    // What was typed meanwhile is not stored yet.
    setEdits(latest => (latest === edits ? {} : latest));
    return current;
  };

  const saveInvoicingConfiguration = useTask(showError, async () => {
    await store();
    return t('invoicing.saved');
  });

  const uploadSigningCertificate = useTask(showError, async () => {
    const { file, password } = certificate;
    if (!file) return undefined;
    await electronicInvoicingApi.updateConfiguration(nonEmptyFields(form));
    const { data: uploaded } = await electronicInvoicingApi.uploadCertificate(file, password);
    const current = { ...(await readNow(stored)), ...uploaded };
    if (!hasStoredCertificate(current)) throw new Error(t('invoicing.certificate.notKept'));
    queryClient.setQueryData(KEY, current);
    setCertificate(NO_CERTIFICATE);
    return t('invoicing.certificate.uploaded');
  });

  return {
    stored,
    form,
    change,
    applyHabilitationPreset() {
      change(habilitationPreset);
      announce(t('invoicing.presetApplied'));
    },
    /** What the server has, after it was given whatever has been typed. */
    readStored: () => (Object.keys(edits).length > 0 ? store() : readNow(stored)),
    forgetEdits: () => setEdits({}),
    saveInvoicingConfiguration,
    certificate,
    changeCertificate: (change: Partial<Certificate>) =>
      setCertificate(current => ({ ...current, ...change })),
    uploadSigningCertificate,
  };
}
