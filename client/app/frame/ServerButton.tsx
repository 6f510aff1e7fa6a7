import { useQuery } from '@tanstack/react-query';
import { Server } from 'lucide-react';
import { keepServerAwake } from '../../shell/start/phone.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';

/** Starts the phone's server, also when it is first shown, and tells whether it keeps running in the background. */
export function ServerButton() {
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
