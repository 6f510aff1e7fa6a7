/*
 * Ties the company's form fields and its logo together into one save. A picked file is uploaded
 * first, and its path then goes out with the changed fields; removing a stored logo is a separate
 * change to the same company. The picked file and the uploaded path are kept here between
 * attempts, so a failed save can be repeated.
 */
import { type UseQueryResult, useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useStoredForm } from '../../shell/records/useStoredForm.ts';
import { refreshProfile } from '../../shell/session/profileRefresh.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Company, uploadLogo, valuesOf } from './companyForm.ts';

/** Form state of the company settings, including the logo's upload and removal. */
export function useCompanyForm(reading: UseQueryResult<Company>, company: Company) {
  const { t } = useTexts();
  const { form, submit, withPreparation, showStored } = useStoredForm({
    stored: reading,
    empty: valuesOf(company),
    valuesOf,
  });
  const [picked, pick] = useState<File>();
  /** Path of an uploaded logo that is not saved on the company yet. */
  const [uploaded, setUploaded] = useState<string>();
  // A freshly uploaded path hides the company's own logo until it is cleared.
  const stored = uploaded ?? company.logo_url;

  const upload = useMutation({
    mutationFn: uploadLogo,
    onError: ({ message }) => toastService.error(t('organizationSettings.logoNotUploaded'), message),
    // Avoids a second upload if saving the company fails.
    onSuccess: address => {
      setUploaded(address);
      pick(undefined);
    },
  });
  // Shared by saving and removal. Clearing the uploaded path lets the logo come from the company's
  // data again.
  const refreshShownCompany = () => {
    setUploaded(undefined);
    refreshProfile();
  };
  // Builds the request for both mutations, so they address the same company and pass along the
  // same earlier data.
  const change = (body: object) =>
    ({
      method: 'PUT',
      path: `/companies/${company.company_id}`,
      body,
      before: { address: '/companies/current', data: company },
    }) as const;
  const saving = useOutboxMutation<object, Company>({
    change,
    title: company.name,
    done: t('organizationSettings.companySaved'),
    doneNote: t('organizationSettings.companySavedDesc'),
    failed: t('organizationSettings.notSaved'),
    onDone: showStored,
    onShown: refreshShownCompany,
  });
  const removal = useOutboxMutation({
    change: () => change({ logo_url: '' }),
    title: company.name,
    done: t('organizationSettings.logoRemoved'),
    failed: t('organizationSettings.logoNotRemoved'),
    onDone: () => pick(undefined),
    onShown: refreshShownCompany,
  });

  const save = submit(
    async changes => {
      // A failed upload becomes null, which stops the save below; its toast has already come from
      // onError. If the upload worked but the save failed, picked is empty and uploaded holds,
      // say, "/uploads/a.png", so the next attempt sends that path without uploading again.
      const logo_url = picked ? await upload.mutateAsync(picked).catch(() => null) : uploaded;
      // Undefined if no new logo was chosen: the stored one stays, even if another user has changed it meanwhile.
      if (logo_url !== null) saving.mutate({ ...changes, logo_url });
    },
    () => toastService.error(t('organizationSettings.notSaved'), t('organizationSettings.checkFields')),
  );
  return {
    form,
    save,
    saving: withPreparation(saving),
    logo: {
      stored,
      picked,
      onPick: pick,
      // Only a stored or uploaded logo needs a request. A file that was merely picked is just
      // dropped.
      onRemove: () => (stored ? removal.mutate() : pick(undefined)),
    },
    isUploading: upload.isPending,
    isBusy: upload.isPending || saving.isPending || removal.isPending,
  };
}
