import { Copy } from 'lucide-react';
import { toastService } from '../shell/notifications.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { useServerAddresses } from './network/useServerAddresses.ts';
import './access.css';

const QR_CODE_WIDTH = 176;

/** Invites another device of the shop to this server: its address as text and as a QR code. */
export function NetworkInvitation() {
  const { t } = useTexts();
  const { data } = useServerAddresses(QR_CODE_WIDTH);
  if (!data) return null;
  const copy = async () => {
    await navigator.clipboard.writeText(data.primary_url);
    toastService.success(t('users.invitation.copied'), t('users.invitation.copiedNote'));
  };
  return (
    <section className="card invitation">
      <div>
        <h2>{t('users.invitation.title')}</h2>
        <p className="note">{t('users.invitation.note')}</p>
        <p className="address">{data.primary_url}</p>
        {/* Browsers offer no clipboard on plain http. */}
        {navigator.clipboard && (
          <Button icon={Copy} onClick={copy}>
            {t('users.invitation.copy')}
          </Button>
        )}
      </div>
      <img
        src={data.picture}
        alt={t('users.invitation.picture')}
        width={QR_CODE_WIDTH}
        height={QR_CODE_WIDTH}
      />
    </section>
  );
}
