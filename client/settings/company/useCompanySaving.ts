import { type UseQueryResult, useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useChange } from '../../shell/records/changes.ts';
import { useStoredForm } from '../../shell/records/storedForm.ts';
import { refreshProfile } from '../../shell/session/profileRefresh.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Company, uploadLogo, valuesOf } from './companyForm.ts';

/** The form of the company, with its logo and all that storing them takes. */
export function useCompanySaving(reading: UseQueryResult<Company>, company: Company) {
  const { t } = useTexts();
  const { form, submit, settle } = useStoredForm({ stored: reading, empty: valuesOf(company), valuesOf });
  const [picked, pick] = useState<File>();
  /** Lies on the server, but the company does not show it yet. */
  const [uploaded, setUploaded] = useState<string>();
  const stored = uploaded ?? company.logo_url;

  const upload = useMutation({
    mutationFn: uploadLogo,
    onError: ({ message }) => toastService.error(t('organizationSettings.logoNotUploaded'), message),
    // Should the company be refused now, the picture is not sent again.
    onSuccess: address => {
      setUploaded(address);
      pick(undefined);
    },
  });
  const onShown = () => {
    setUploaded(undefined);
    refreshProfile();
  };
  const change = (body: object) =>
    ({
      method: 'PUT',
      path: `/companies/${company.company_id}`,
      body,
      before: { address: '/companies/current', data: company },
    }) as const;
  const saving = useChange<object, Company>({
    change,
    title: company.name,
    done: t('organizationSettings.companySaved'),
    doneNote: t('organizationSettings.companySavedDesc'),
    failed: t('organizationSettings.notSaved'),
    onDone: settle,
    onShown,
  });
  const removal = useChange({
    change: () => change({ logo_url: '' }),
    title: company.name,
    done: t('organizationSettings.logoRemoved'),
    failed: t('organizationSettings.logoNotRemoved'),
    onDone: () => pick(undefined),
    onShown,
  });

  const save = submit(
    async changes => {
      const logo_url = picked ? await upload.mutateAsync(picked).catch(() => null) : uploaded;
      // Without a new one the logo stays, also one that somebody else has chosen meanwhile.
      if (logo_url !== null) saving.mutate({ ...changes, logo_url });
    },
    () => toastService.error(t('organizationSettings.notSaved'), t('organizationSettings.checkFields')),
  );
  return {
    form,
    save,
    logo: {
      stored,
      picked,
      onPick: pick,
      onRemove: () => (stored ? removal.mutate() : pick(undefined)),
    },
    isUploading: upload.isPending,
    isBusy: upload.isPending || saving.isPending || removal.isPending,
  };
}
