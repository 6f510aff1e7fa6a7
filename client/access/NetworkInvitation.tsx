import { useQuery } from '@tanstack/react-query';
import { Copy } from 'lucide-react';
import { toastService } from '../shell/notifications.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import './access.css';

async function readInvitation() {
  const { data } = await requestPublicly<{ primary_url: string }>('/network/workspace');
  const { toDataURL } = await import('qrcode');
  return { address: data.primary_url, picture: await toDataURL(data.primary_url, { width: 176 }) };
}

/** Lets another device of the shop work on this server: it scans the address. */
export function NetworkInvitation() {
  const { t } = useTexts();
  const { data } = useQuery({
    queryKey: ['/network/workspace'],
    queryFn: readInvitation,
    staleTime: 60_000,
    retry: 1,
  });
  if (!data) return null;
  const copy = async () => {
    await navigator.clipboard.writeText(data.address);
    toastService.success(t('users.invitation.copied'), t('users.invitation.copiedNote'));
  };
  return (
    <section className="card invitation">
      <div>
        <h2>{t('users.invitation.title')}</h2>
        <p className="note">{t('users.invitation.note')}</p>
        <p className="address">{data.address}</p>
        {/* On plain http browsers offer no clipboard. */}
        {navigator.clipboard && (
          <Button icon={Copy} onClick={copy}>
            {t('users.invitation.copy')}
          </Button>
        )}
      </div>
      <img src={data.picture} alt={t('users.invitation.picture')} width={176} height={176} />
    </section>
  );
}
