import { useMutation } from '@tanstack/react-query';
import { ArrowLeft, Mail, MonitorDown } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { Link } from 'react-router';
import { isRecipient } from '../../shared/email.ts';
import { toastService } from '../shell/notifications.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { asked } from '../shell/ui/asked.ts';
import { Button } from '../shell/ui/Button.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { Notice } from '../shell/ui/Signs.tsx';
import { Door } from './Door.tsx';

/** Where somebody asks for the desktop app. Its address comes by mail alone. */
export default function DownloadScreen() {
  const { t } = useTexts();
  return (
    <Door isWide>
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
    </Door>
  );
}

function RequestForm() {
  const { t } = useTexts();
  const [name, setName] = useState('');
  const [email, setEmail] = useState('');
  const sending = useMutation({
    mutationFn: () =>
      requestPublicly('/download-links/email', {
        method: 'POST',
        body: { name: name.trim() || undefined, email: email.trim(), platform: 'desktop' },
      }),
    onSuccess: () => toastService.success(t('download.received'), t('download.receivedDesc')),
    onError: ({ message }) => toastService.error(t('download.failed'), message),
  });
  const send = (event: FormEvent) => {
    event.preventDefault();
    if (isRecipient(email.trim())) sending.mutate();
    else toastService.error(t('download.badEmail'), t('download.badEmailDesc'));
  };
  return (
    <form className="card" onSubmit={send} noValidate>
      <h2 className="title with-sign">
        <Mail aria-hidden />
        {t('download.form')}
      </h2>
      <Notice tone="brand" icon={MonitorDown}>
        <strong>{t('download.platform')}</strong>
        <p>{t('download.platformNote')}</p>
      </Notice>
      <TextField
        {...asked(t, 'download.name')}
        autoComplete="name"
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <TextField
        label={t('download.email')}
        placeholder="juan@mitienda.example"
        type="email"
        autoComplete="email"
        required
        value={email}
        onChange={event => setEmail(event.target.value)}
      />
      <Button kind="primary" type="submit" isBusy={sending.isPending}>
        {t(sending.isPending ? 'download.sending' : 'download.request')}
      </Button>
      {sending.isSuccess && <Notice tone="good">{t('download.sent')}</Notice>}
    </form>
  );
}
