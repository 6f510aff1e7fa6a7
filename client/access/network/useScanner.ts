import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { canScan } from './QrCamera.tsx';

interface ScannerOptions {
  onRead: (text: string) => void;
  onFailure: () => void;
  /** Whether it begins at once. */
  isOpen: boolean;
}

/** Reads the address of a server off a screen, where the browser and the device can do that. */
export function useScanner({ onRead, onFailure, isOpen }: ScannerOptions) {
  const { t } = useTexts();
  const [isOn, setOn] = useState(isOpen);
  const [isImpossible, setImpossible] = useState(false);
  const camera = {
    onRead(text: string) {
      setOn(false);
      onRead(text);
    },
    onFailure() {
      setOn(false);
      setImpossible(true);
      if (canScan()) toastService.error(t('workNetwork.join.noCamera'), t('workNetwork.join.noCameraDesc'));
      // A device without a scanner has not failed.
      else toastService.success(t('workNetwork.join.noScanner'), t('workNetwork.join.noScannerDesc'));
      onFailure();
    },
  };
  return { isOn, isImpossible, start: () => setOn(true), stop: () => setOn(false), camera };
}
