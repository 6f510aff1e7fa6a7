/*
 * Lets the user type or scan the address of another device's server and connect to it. The state
 * of both ways belongs to the parent, which passes a scanned text to the same `join` as the
 * button, so a scanned address also appears in the text field. The camera is mounted only while
 * the scanner is on. A separate button leaves without connecting.
 */
import { QrCode, ScanLine, Undo2 } from 'lucide-react';
import { useNavigate } from 'react-router';
import { getConnectionInfo } from '../../shell/start/connection.ts';
import { isLocalServerMode, resetToFrontOnlyMode } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { Form } from '../../shell/ui/Form.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { QrCamera } from './QrCamera.tsx';
import type { useJoinServer } from './useJoinServer.ts';
import type { useQrScanner } from './useQrScanner.ts';

/**
 * Both are the results of hooks that the parent calls, since the full-screen scanner shares them.
 */
interface JoinCardProps {
  joining: ReturnType<typeof useJoinServer>;
  scanner: ReturnType<typeof useQrScanner>;
}

export function JoinCard({ joining, scanner }: JoinCardProps) {
  const { t } = useTexts();
  const navigate = useNavigate();
  // Read on each render and not subscribed to. That suffices because a new connection is followed
  // by a page load.
  const { mode, apiBaseUrl } = getConnectionInfo();
  // Two ways back: within the running app if the device has its own server, otherwise with a full
  // page load after the connection is dropped.
  const goBack = () => {
    // A device with its own server keeps it.
    if (isLocalServerMode()) return navigate('/');
    // Must precede the page load, because the address of the server is read only when a page
    // loads. A mere `navigate` would keep the old one in use.
    resetToFrontOnlyMode();
    location.assign('/');
  };
  // `join()` without an argument takes the typed address. `isBusy` stays true after a success too,
  // so the form cannot be sent again in the second before the next page loads.
  return (
    <section className="card">
      <Form className="stack" saving={{ isPending: joining.isBusy }} onSubmit={() => joining.join()}>
        <h2 className="title with-sign">
          <QrCode aria-hidden />
          {t('workNetwork.join.title')}
        </h2>
        {mode === 'remote' && (
          <Notice tone="brand">{t('workNetwork.join.current', { address: apiBaseUrl })}</Notice>
        )}
        {scanner.isOn && <QrCamera {...scanner.camera} />}
        <TextField
          label={t('workNetwork.join.address')}
          placeholder="192.168.1.20:3005"
          inputMode="url"
          autoCapitalize="none"
          autoComplete="off"
          note={scanner.isUnavailable ? t('workNetwork.join.cannotScan') : undefined}
          value={joining.address}
          onChange={event => joining.type(event.target.value)}
        />
        <div className="steps">
          {scanner.isOn ? (
            <Button onClick={scanner.stop}>{t('workNetwork.join.stopScan')}</Button>
          ) : (
            <Button icon={ScanLine} onClick={scanner.start}>
              {t('workNetwork.join.scan')}
            </Button>
          )}
          <Button kind="primary" type="submit" isBusy={joining.isBusy}>
            {t('workNetwork.join.connect')}
          </Button>
        </div>
      </Form>
      <Button kind="quiet" icon={Undo2} onClick={goBack}>
        {t('workNetwork.join.goBack')}
      </Button>
    </section>
  );
}
