import { Upload } from 'lucide-react';
import { type FormEvent, useId } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Field, TextField } from '../../shell/ui/Field.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

/** Closing it keeps the chosen file and the password, for whoever only looks something up. */
export function CertificateDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const { certificate, changeCertificate, uploadSigningCertificate, isBusy } = useInvoicing();
  const form = useId();
  const { file, password } = certificate;
  const isReady = file !== undefined && password.trim() !== '' && !isBusy;
  const upload = (event: FormEvent) => {
    event.preventDefault();
    if (isReady) uploadSigningCertificate.mutate(undefined, { onSuccess: onClose });
  };
  return (
    <Dialog
      title={t('invoicing.certificate.title')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.close')}</Button>
          <Button
            kind="primary"
            type="submit"
            form={form}
            isBusy={uploadSigningCertificate.isPending}
            disabled={!isReady}
          >
            {t('invoicing.certificate.upload')}
          </Button>
        </>
      }
    >
      <form id={form} className="form" onSubmit={upload}>
        <p className="note whole">{t('invoicing.certificate.note')}</p>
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
      </form>
    </Dialog>
  );
}
