/*
 * Wraps its children in a button that counts presses in a ref, which needs no render, and mounts
 * the pairing dialog through state.
 */
import { type ReactNode, useRef, useState } from 'react';
import { openTexts } from '../shell/texts/useTexts.ts';
import { LazyDialog } from '../shell/ui/LazyDialog.tsx';

const QUICKLY = 1000;

async function loadPairing() {
  // The texts are awaited first, so the dialog is not rendered without them.
  await openTexts('device');
  return import('./ServerPairingDialog.tsx');
}

/** The name of the house. Three quick presses open the pairing, which nothing else names. */
export function LogoButton({ children }: { children: ReactNode }) {
  const presses = useRef<number[]>([]);
  const [isPairing, setPairing] = useState(false);
  const press = () => {
    const now = Date.now();
    // Presses at 0, 400 and 900 ms open the dialog; at 0, 600 and 1000 ms the first has expired.
    presses.current = [...presses.current, now].filter(time => now - time < QUICKLY);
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
