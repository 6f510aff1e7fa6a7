/*
 * Lets the user enter the credentials for electronic invoicing and manage the signing certificate.
 * The setting fields are addressed by name, while the preset button and the certificate state use
 * the invoicing context directly. The certificate has its own section because it is uploaded
 * through a dialog instead of being typed into the form.
 */
import { useState } from 'react';
import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CertificateDialog } from './CertificateDialog.tsx';
import { hasStoredCertificate } from './configuration.ts';
import { SettingChoice, SettingSecret, SettingText } from './SettingFields.tsx';
import { SetupSection } from './SetupSection.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Credentials for signing and sending documents. */
export function CredentialsStep() {
  const { t } = useTexts();
  const { applyHabilitationPreset } = useInvoicingContext();
  return (
    <>
      <SetupSection
        layout="form"
        title={t('invoicing.parts.credentials')}
        action={<Button onClick={applyHabilitationPreset}>{t('invoicing.parts.applyPreset')}</Button>}
      >
        <SettingChoice
          name="environment"
          usual="HABILITATION"
          options={[
            ['HABILITATION', t('invoicing.environments.HABILITATION')],
            ['PRODUCTION', t('invoicing.environments.PRODUCTION')],
          ]}
        />
        <SettingText name="software_id" />
        <SettingSecret name="software_pin" />
        <SettingText name="test_set_id" />
      </SetupSection>
      <CertificatePart />
    </>
  );
}

function CertificatePart() {
  const { t } = useTexts();
  const write = useDate();
  const { settings } = useInvoicingContext();
  const [isOpen, setOpen] = useState(false);
  // Expiry is derived from two facts: no certificate counts as stored, yet its end date has
  // passed. Without an end date Date.parse gives NaN, and NaN < Date.now() is false, so a company
  // that has no certificate isn't told that one expired.
  const { certificate_name: name, certificate_expires_at: end } = settings;
  // The server counts an expired certificate as missing.
  const hasExpired = !hasStoredCertificate(settings) && Date.parse(end ?? '') < Date.now();
  // An expired certificate is still described as stored, with its name if known, so that the user
  // sees which one to replace.
  const state =
    hasStoredCertificate(settings) || hasExpired
      ? t('invoicing.certificate.stored') + (name ? ` (${name})` : '')
      : t('invoicing.certificate.none');
  const expiry = end
    ? t(`invoicing.certificate.${hasExpired ? 'expired' : 'expires'}`, { date: write(end) })
    : '';
  // The dialog is mounted only while open. Its file and password survive that, since they are kept
  // in the context.
  return (
    <SetupSection
      layout="whole"
      title={t('invoicing.fields.has_certificate')}
      note={state + expiry}
      action={
        <Button name="has_certificate" onClick={() => setOpen(true)}>
          {t('invoicing.certificate.manage')}
        </Button>
      }
    >
      {isOpen && <CertificateDialog onClose={() => setOpen(false)} />}
    </SetupSection>
  );
}
