/*
 * Shows how other devices reach the server on this one: a QR code, the main address and any
 * further ones. Loading or failure of that query replaces only the addresses, so the service
 * status, the registration button and the database settings stay usable. The service status
 * appears only in the phone app.
 */
import { Copy, Server } from 'lucide-react';
import { useNavigate } from 'react-router';
import { toastService } from '../../shell/notifications.ts';
import { isLoopbackServerUrl } from '../../shell/start/device.ts';
import { isPhoneApp } from '../../shell/start/phone.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { LoadingOrFailure, Notice } from '../../shell/ui/Signs.tsx';
import { AndroidServiceStatus } from './AndroidServiceStatus.tsx';
import { ServerDatabaseSettings } from './ServerDatabaseSettings.tsx';
import { useServerAddresses } from './useServerAddresses.ts';

/**
 * Used for the request and for the image element, so both agree on the size.
 */
const QR_CODE_WIDTH = 220;

/** Settings of the server on this device, with the addresses under which other devices reach it. */
export function OwnServerCard() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const network = useServerAddresses(QR_CODE_WIDTH);
  return (
    <section className="card">
      <h2 className="title with-sign">
        <Server aria-hidden />
        {t('workNetwork.own.title')}
      </h2>
      {network.data ? <Addresses {...network.data} /> : <LoadingOrFailure of={network} />}
      {isPhoneApp() && <AndroidServiceStatus />}
      <Button onClick={() => navigate('/register')}>{t('workNetwork.own.createCompany')}</Button>
      <ServerDatabaseSettings />
    </section>
  );
}

/**
 * The data of the query once loaded: `NonNullable` removes the `undefined` of the loading state.
 */
type ServerAddresses = NonNullable<ReturnType<typeof useServerAddresses>['data']>;

function Addresses({ primary_url: address, urls, picture }: ServerAddresses) {
  const { t } = useTexts();
  // Reading `navigator.clipboard` has to stay inside the `try`: where it is undefined, the call
  // throws a TypeError, which ends in the same message as a denied permission.
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(address);
      toastService.success(t('workNetwork.own.copied'), t('workNetwork.own.copiedDesc'));
    } catch {
      // Browsers offer no clipboard on plain http.
      toastService.error(t('workNetwork.own.notCopied'), t('workNetwork.own.notCopiedDesc'));
    }
  };
  // A loopback address leads each device back to itself, so a QR code or a copy of it would be
  // useless elsewhere. The notice takes the place of both.
  if (isLoopbackServerUrl(address)) return <Notice tone="warn">{t('workNetwork.own.alone')}</Notice>;
  // The first entry of `urls` is left out of the list below the main address: of three entries,
  // two are listed.
  return (
    <div className="own-addresses">
      <img src={picture} alt={t('workNetwork.own.picture')} width={QR_CODE_WIDTH} height={QR_CODE_WIDTH} />
      <p className="note">{t('workNetwork.own.address')}</p>
      <p className="strong">{address}</p>
      {urls.slice(1).map(other => (
        <p key={other} className="note">
          {other}
        </p>
      ))}
      <Button icon={Copy} onClick={copy}>
        {t('workNetwork.own.copy')}
      </Button>
    </div>
  );
}
