/*
 * A dialog in two steps that points the device to another server. The first step compares the hash
 * of the typed key with the one in the deployment settings; only a match opens the second step,
 * which takes the address and connects. Failures in either step are reported as a toast and leave
 * the dialog open for another try.
 */
import { useState } from 'react';
import { toastService } from '../shell/notifications.ts';
import { deployment } from '../shell/start/deployment.ts';
import { apiConfig, connectToWorkspaceServer } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { notifyAndReload } from './network/notifyAndReload.ts';

/**
 * Compares hashes, so the deployment settings need to hold only the hash of the key. The typed
 * text is used exactly as entered: an extra blank or another case gives another hash.
 */
async function isPairingKey(typed: string) {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(typed));
  // Each byte must give two digits: 10 becomes "0a". Without the padding it would be "a", and the
  // text would be too short to match.
  const text = Array.from(new Uint8Array(hash), byte => byte.toString(16).padStart(2, '0')).join('');
  // The digits above are lower case, so the configured hash may be written in either case.
  return text === deployment.pairingKeyHash.toLowerCase();
}

/** Connects the device to a remote server, once the user has entered the pairing key. */
export default function ServerPairingDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const [isKeyAccepted, setKeyAccepted] = useState(false);
  const [key, setKey] = useState('');
  // Starts with the address in use, so the user can correct it instead of typing it anew.
  const [address, setAddress] = useState(apiConfig.apiBaseUrl);
  const checkKey = async () => {
    // Browsers offer no hash function on plain http, so the key cannot be checked there.
    if (!deployment.pairingKeyHash || !crypto.subtle) {
      toastService.error(t('pairing.unavailable'), t('pairing.unavailableDesc'));
    } else if (await isPairingKey(key)) setKeyAccepted(true);
    else toastService.error(t('common.error'), t('pairing.wrongKey'));
  };
  const pair = () => {
    // If connecting throws, neither the reload nor onClose is reached, and the typed address stays
    // in the field.
    try {
      connectToWorkspaceServer(address);
      notifyAndReload(location.pathname, t('pairing.done'), t('pairing.doneDesc'));
      onClose();
    } catch {
      toastService.error(t('pairing.failed'), t('pairing.failedDesc'));
    }
  };
  const dialog = { title: t('pairing.title'), onClose };
  // The key on the second form makes React build it anew. Both forms have the same type and place,
  // so without it the state and the password input of the first step would be reused.
  return isKeyAccepted ? (
    <FormDialog
      key="address"
      {...dialog}
      note={t('pairing.addressNote')}
      submit={t('pairing.save')}
      isReady={address !== ''}
      onSubmit={pair}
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
  ) : (
    <FormDialog
      {...dialog}
      note={t('pairing.keyNote')}
      submit={t('pairing.continue')}
      isReady={key !== ''}
      onSubmit={checkKey}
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
