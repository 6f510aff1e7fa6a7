import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { canScan } from './QrCamera.tsx';

interface ScannerOptions {
  onRead: (text: string) => void;
  onFailure: () => void;
  /** True if the scanner starts at once. */
  isOpen: boolean;
}

/** State of the QR scanner, which reads the address of a server from the screen of another device. */
export function useQrScanner({ onRead, onFailure, isOpen }: ScannerOptions) {
  const { t } = useTexts();
  const [isOn, setOn] = useState(isOpen);
  const [isUnavailable, setUnavailable] = useState(false);
  const camera = {
    onRead(text: string) {
      setOn(false);
      onRead(text);
    },
    onFailure() {
      setOn(false);
      setUnavailable(true);
      if (canScan()) toastService.error(t('workNetwork.join.noCamera'), t('workNetwork.join.noCameraDesc'));
      // A device that cannot scan is no error.
      else toastService.success(t('workNetwork.join.noScanner'), t('workNetwork.join.noScannerDesc'));
      onFailure();
    },
  };
  return { isOn, isUnavailable, start: () => setOn(true), stop: () => setOn(false), camera };
}
