import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { connectToWorkspaceServer, normalizeServerUrl } from '../../shell/start/device.ts';
import { probeServerHealth } from '../../shell/start/serverReadiness.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { notifyAndReload } from './notifyAndReload.ts';

/** Address of the server. An address that was copied from a browser also contains the path of a page. */
async function findServer(address: string): Promise<string> {
  const addresses = [address, new URL(address).origin];
  const areHealthy = await Promise.all(addresses.map(each => probeServerHealth(each)));
  const server = addresses.find((_, index) => areHealthy[index]);
  if (server) return server;
  throw new Error('No server answers there');
}

/** Connects this device to the server of another one, whose address is typed or scanned. */
export function useJoinServer({ onFailure }: { onFailure: () => void }) {
  const { t } = useTexts();
  const [address, type] = useState('');
  const fail = (reason: 'noAddress' | 'failed') => {
    toastService.error(t(`workNetwork.join.${reason}`), t(`workNetwork.join.${reason}Desc`));
    onFailure();
  };
  const joining = useMutation({
    mutationFn: async (server: string) => connectToWorkspaceServer(await findServer(server)),
    onSuccess: () => notifyAndReload('/login', t('workNetwork.join.done'), t('workNetwork.join.doneDesc')),
    onError: () => fail('failed'),
  });
  const join = (text = address) => {
    type(text);
    const server = normalizeServerUrl(text);
    if (server) joining.mutate(server);
    else fail('noAddress');
  };
  return { address, type, join, isBusy: joining.isPending || joining.isSuccess };
}
