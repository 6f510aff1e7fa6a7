/*
 * Collects an optional name and an e-mail address and asks the server to mail a download link for
 * the desktop app. The screen itself holds only the introduction and the way back, while
 * RequestForm owns the form state and the request. A submit passes through handleSubmit and the
 * address check before it reaches the mutation. The outcome appears as a toast and, after a
 * success, also as a notice in the form.
 */
import { useMutation } from '@tanstack/react-query';
import { ArrowLeft, Mail, MonitorDown } from 'lucide-react';
import { useForm } from 'react-hook-form';
import { Link, useNavigate } from 'react-router';
import { isRecipient } from '../../shared/email.ts';
import { toastService } from '../shell/notifications.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { Form } from '../shell/ui/Form.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { moveFocusAfterSubmit } from '../shell/ui/guardPresses.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import { PublicLayout } from './PublicLayout.tsx';

/** Request form for the desktop app. The download link is only sent by e-mail. */
export default function DownloadScreen() {
  const { t } = useTexts();
  const navigate = useNavigate();
  // The logo leads to the start page here; without onLogoPress it would open the server pairing or
  // be plain text.
  return (
    <PublicLayout isWide onLogoPress={() => navigate('/')}>
      <div>
        <Link className="button quiet" to="/">
          <ArrowLeft aria-hidden />
          {t('download.back')}
        </Link>
        <p className="note">{t('download.eyebrow')}</p>
        <h1 className="title">{t('download.title')}</h1>
        <p>{t('download.note')}</p>
      </div>
      <RequestForm />
    </PublicLayout>
  );
}

function RequestForm() {
  const { t } = useTexts();
  const form = useForm({ defaultValues: { name: '', email: '' } });
  // The state of the latest request drives the button and the notice: when the form is sent again,
  // isSuccess turns false and the notice disappears until the new answer arrives.
  const sending = useMutation({
    mutationFn: (body: object) => requestPublicly('/download-links/email', { method: 'POST', body }),
    onSuccess: () => {
      toastService.success(t('download.received'), t('download.receivedDesc'));
      moveFocusAfterSubmit();
    },
    // The typed values stay in the form, so a failed request can be repeated at once.
    onError: ({ message }) => toastService.error(t('download.failed'), message),
  });
  // An address that isRecipient rejects ends in a toast, and no request is made.
  const send = form.handleSubmit(values => {
    // Surrounding blanks are removed before the check. A name of blanks only becomes an empty text
    // and then undefined, so it counts as not given.
    const [name, email] = [values.name.trim() || undefined, values.email.trim()];
    if (isRecipient(email)) sending.mutate({ name, email, platform: 'desktop' });
    else toastService.error(t('download.badEmail'), t('download.badEmailDesc'));
  });
  return (
    <Form className="card" saving={sending} onSubmit={send}>
      <h2 className="title with-sign">
        <Mail aria-hidden />
        {t('download.form')}
      </h2>
      <Notice tone="brand" icon={MonitorDown}>
        <strong>{t('download.platform')}</strong>
        <p>{t('download.platformNote')}</p>
      </Notice>
      <TextField {...fieldTexts(t, 'download.name')} autoComplete="name" {...form.register('name')} />
      <TextField
        label={t('download.email')}
        placeholder="juan@mitienda.example"
        type="email"
        autoComplete="email"
        required
        {...form.register('email')}
      />
      <Button kind="primary" type="submit" isBusy={sending.isPending}>
        {t(sending.isPending ? 'download.sending' : 'download.request')}
      </Button>
      {sending.isSuccess && <Notice tone="good">{t('download.sent')}</Notice>}
    </Form>
  );
}
