import { useQuery } from '@tanstack/react-query';
import { RefreshCw, Server } from 'lucide-react';
import { useState } from 'react';
import { desktop } from '../../shell/start/desktop.ts';
import { isLocalServerMode } from '../../shell/start/device.ts';
import { keepServerAwake } from '../../shell/start/phone.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';

/** What an Android phone has no other place for: its own server, and a way to load the page anew. */
export function PhoneButtons() {
  if (!/android/i.test(navigator.userAgent) || desktop()) return null;
  return (
    <>
      {isLocalServerMode() && <ServerButton />}
      <ReloadButton />
    </>
  );
}

/** Starts the phone's server, first of all by itself, and shows whether it stays awake. */
function ServerButton() {
  const { t } = useTexts();
  const {
    data: isOn,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['own-server'],
    queryFn: () => keepServerAwake(true),
  });
  const label = t(isOn ? 'layout.serverOn' : 'layout.serverOff');
  return (
    <Button
      kind="quiet"
      tone={isOn ? 'good' : 'warn'}
      icon={Server}
      isBusy={isFetching}
      aria-label={label}
      title={t(isOn ? 'layout.serverOnNote' : 'layout.serverOffNote')}
      onClick={() => refetch()}
    >
      <span className="wide-only">{label}</span>
    </Button>
  );
}

function ReloadButton() {
  const { t } = useTexts();
  const [isReloading, setReloading] = useState(false);
  const reload = () => {
    setReloading(true);
    location.reload();
  };
  return (
    <Button
      kind="quiet"
      icon={RefreshCw}
      isBusy={isReloading}
      aria-label={t('layout.reload')}
      title={t('layout.reloadNote')}
      onClick={reload}
    >
      <span className="wide-only">{t('layout.reload')}</span>
    </Button>
  );
}
