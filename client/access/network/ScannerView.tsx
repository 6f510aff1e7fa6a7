/*
 * Fills the screen with the camera image and a frame to aim with. Once a code is read,
 * `scanner.isOn` turns false and the icon replaces the camera, whose unmounting releases the
 * device. The close button leaves for the start page, which also unmounts it.
 */
import { ScanLine, X } from 'lucide-react';
import { useNavigate } from 'react-router';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { QrCamera } from './QrCamera.tsx';
import type { useQrScanner } from './useQrScanner.ts';

/** Full-screen QR scanner. */
export function ScannerView({ scanner }: { scanner: ReturnType<typeof useQrScanner> }) {
  const { t } = useTexts();
  const navigate = useNavigate();
  return (
    <main className="scanner-view">
      <h1 className="unseen">{t('workNetwork.join.title')}</h1>
      {scanner.isOn ? <QrCamera {...scanner.camera} /> : <ScanLine aria-hidden className="large" />}
      <div className="aim" />
      <p role="status">{t('workNetwork.join.aim')}</p>
      <IconButton
        icon={X}
        kind="soft"
        label={t('workNetwork.join.leaveScanner')}
        onClick={() => navigate('/')}
      />
    </main>
  );
}
