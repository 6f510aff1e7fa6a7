import { useQuery } from '@tanstack/react-query';
import { Server } from 'lucide-react';
import { isLocalServerMode } from '../../shell/start/device.ts';
import { keepServerAwake } from '../../shell/start/phone.ts';
import { isAndroidPage, ReloadButton } from '../../shell/start/ReloadButton.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';

/** What an Android phone has no other place for: its own server, and a way to load the page anew. */
export function PhoneButtons() {
  return (
    <>
      {isAndroidPage() && isLocalServerMode() && <ServerButton />}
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
