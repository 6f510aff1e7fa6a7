import { useEffect, useState } from 'react';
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
  const [isOn, setOn] = useState(false);
  const [isImpossible, setImpossible] = useState(false);
  const fail = (reason: 'noScanner' | 'noCamera') => {
    setOn(false);
    setImpossible(true);
    toastService.error(t(`workNetwork.join.${reason}`), t(`workNetwork.join.${reason}Desc`));
    onFailure();
  };
  const start = () => (canScan() ? setOn(true) : fail('noScanner'));
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins once
  useEffect(() => {
    if (isOpen) start();
  }, []);
  const camera = {
    onRead(text: string) {
      setOn(false);
      onRead(text);
    },
    onFailure: () => fail('noCamera'),
  };
  return { isOn, isImpossible, start, stop: () => setOn(false), camera };
}
