import { type ReactNode, useRef, useState } from 'react';
import { openTexts } from '../shell/texts/useTexts.ts';
import { LazyDialog } from '../shell/ui/LazyDialog.tsx';

/** Period in which the presses have to follow each other. */
const PRESSES_WITHIN_MS = 1000;

async function loadPairing() {
  await openTexts('device');
  return import('./ServerPairingDialog.tsx');
}

/** Logo that opens the server pairing after three quick presses. No visible control leads there. */
export function PairingLogoButton({ children }: { children: ReactNode }) {
  const presses = useRef<number[]>([]);
  const [isPairing, setPairing] = useState(false);
  const press = () => {
    const now = Date.now();
    presses.current = [...presses.current, now].filter(time => now - time < PRESSES_WITHIN_MS);
    if (presses.current.length >= 3) setPairing(true);
  };
  return (
    <>
      <button type="button" className="vantiro" onClick={press}>
        {children}
      </button>
      {isPairing && <LazyDialog load={loadPairing} onClose={() => setPairing(false)} />}
    </>
  );
}
