import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { toastService } from '../shell/notifications.ts';
import { deployment } from '../shell/start/deployment.ts';
import { apiConfig, connectToWorkspaceServer } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { startAnew } from './network/startAnew.ts';

async function isPairingKey(typed: string) {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(typed));
  const text = Array.from(new Uint8Array(hash), byte => byte.toString(16).padStart(2, '0')).join('');
  return text === deployment.pairingKeyHash.toLowerCase();
}

/** Points the device at a remote server, for those who know the key. */
export default function ServerPairingDialog({ onClose }: { onClose: () => void }) {
  const [isAdmitted, setAdmitted] = useState(false);
  return isAdmitted ? (
    <AddressStep onClose={onClose} />
  ) : (
    <KeyStep onClose={onClose} onAdmitted={() => setAdmitted(true)} />
  );
}

function KeyStep({ onClose, onAdmitted }: { onClose: () => void; onAdmitted: () => void }) {
  const { t } = useTexts();
  const [key, setKey] = useState('');
  const check = useMutation({
    mutationFn: isPairingKey,
    onSuccess: isRight =>
      isRight ? onAdmitted() : toastService.error(t('common.error'), t('pairing.wrongKey')),
  });
  const send = () => {
    // On plain http browsers cannot check it either.
    if (deployment.pairingKeyHash && crypto.subtle) check.mutate(key);
    else toastService.error(t('pairing.unavailable'), t('pairing.unavailableDesc'));
  };
  return (
    <FormDialog
      title={t('pairing.title')}
      note={t('pairing.keyNote')}
      submit={t('pairing.continue')}
      saving={check}
      isReady={key !== ''}
      onSubmit={send}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('pairing.key')}
        type="password"
        autoComplete="off"
        value={key}
        onChange={event => setKey(event.target.value)}
      />
    </FormDialog>
  );
}

function AddressStep({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const [address, setAddress] = useState(apiConfig.apiBaseUrl);
  const pair = () => {
    try {
      connectToWorkspaceServer(address);
      startAnew(location.pathname, t('pairing.done'), t('pairing.doneDesc'));
      onClose();
    } catch {
      toastService.error(t('pairing.failed'), t('pairing.failedDesc'));
    }
  };
  return (
    <FormDialog
      title={t('pairing.title')}
      note={t('pairing.addressNote')}
      submit={t('pairing.save')}
      isReady={address !== ''}
      onSubmit={pair}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('pairing.address')}
        placeholder="https://vantiro.mitienda.example"
        inputMode="url"
        value={address}
        onChange={event => setAddress(event.target.value)}
      />
    </FormDialog>
  );
}
