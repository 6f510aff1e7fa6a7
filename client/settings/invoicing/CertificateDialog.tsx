/*
 * Collects a certificate file and its password and starts the upload. Both values live in the
 * invoicing context, and the fields write each change there through changeCertificate. Submitting
 * passes the file to the shared upload mutation, and success closes the dialog.
 */
import { Upload } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Field, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Uploads a signing certificate. Closing the dialog keeps the chosen file and password. */
export function CertificateDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  // CredentialsStep removes the dialog from the page when it closes, so values in local state
  // would be lost with it.
  const { certificate, changeCertificate, uploadSigningCertificate, isBusy } = useInvoicingContext();
  const { file, password } = certificate;
  // Submitting needs a file, a password that isn't blank, and no other operation in progress.
  // Trimming serves this check alone; the password is stored as typed. After a failed upload
  // onClose isn't called, so the user can correct the input and retry. Clearing the file selection
  // sets file to undefined, which blocks submitting again.
  return (
    <FormDialog
      title={t('invoicing.certificate.title')}
      note={t('invoicing.certificate.note')}
      submit={t('invoicing.certificate.upload')}
      closing={t('common.close')}
      saving={uploadSigningCertificate}
      isReady={file !== undefined && password.trim() !== '' && !isBusy}
      onSubmit={() => file && uploadSigningCertificate.mutate(file, { onSuccess: onClose })}
      onClose={onClose}
    >
      <Field isWhole label={t('invoicing.certificate.file')}>
        {control => (
          <label className="input certificate-file">
            <Upload aria-hidden />
            {file?.name ?? t('invoicing.certificate.choose')}
            <input
              {...control}
              className="unseen"
              type="file"
              accept=".p12,.pfx"
              aria-label={t('invoicing.certificate.file')}
              onChange={event => changeCertificate({ file: event.target.files?.[0] })}
            />
          </label>
        )}
      </Field>
      <TextField
        isWhole
        label={t('invoicing.certificate.password')}
        type="password"
        autoComplete="new-password"
        value={password}
        onChange={event => changeCertificate({ password: event.target.value })}
      />
    </FormDialog>
  );
}
