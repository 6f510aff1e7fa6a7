import { useEffect, useState } from 'react';
import type { TextKey } from '../texts/translator.ts';
import { apiConfig, type ConnectionMode, getConnectionMode, needsServerReadinessCheck } from './device.ts';

const PROBE_LIMIT = 20_000;
/** How long one try waits. A slow server counts as there all the same, once it has answered any of them. */
const TRY = 900;
const PAUSE = 550;
const TRIES_OF_REMOTE_SERVER = 22;
/** The own server is waited for without end; the bar is full near this try. */
const SCALE_OF_OWN_SERVER = 82;
const LATE_START = 55;

interface ServerReadiness {
  state: 'checking' | 'ready' | 'failed';
  progress: number;
  status: TextKey;
  mode: ConnectionMode;
}

/** Whether a server answers now. */
export async function probeServerHealth(address = apiConfig.apiBaseUrl): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(PROBE_LIMIT);
    return (await fetch(`${address}/health`, { cache: 'no-store', signal })).ok;
  } catch {
    return false;
  }
}

/** What to tell somebody who waits, by the number of the try. */
function getBootStatusText(mode: ConnectionMode, attempt: number): TextKey {
  const isRemote = mode === 'web_remote' || mode === 'network_worker';
  const group = mode === 'web_remote' ? 'web' : 'network';
  if (isRemote) {
    if (attempt <= 3) return `startUp.${group}.first`;
    return attempt <= 8 ? `startUp.${group}.second` : `startUp.${group}.third`;
  }
  if (attempt <= 3) return 'startUp.local.first';
  if (attempt <= 8) return 'startUp.local.second';
  if (attempt <= 21) return 'startUp.local.third';
  if (attempt < LATE_START) return 'startUp.local.fourth';
  return attempt % 12 === 0 ? 'startUp.stillStarting' : 'startUp.local.fifth';
}

const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

const READY = { state: 'ready', progress: 100, status: 'startUp.ready' } as const;

function firstState(): ServerReadiness {
  const mode = getConnectionMode();
  if (!needsServerReadinessCheck()) return { ...READY, mode };
  return { state: 'checking', progress: 8, status: 'startUp.preparing', mode };
}

/** Asks the server again and again until it answers. A remote one is given up after half a minute. */
export function useServerReadiness() {
  const [readiness, setReadiness] = useState(firstState);
  const [round, setRound] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new round starts the check again
  useEffect(() => {
    let isCancelled = false;
    let isThere = false;
    const { state, mode } = firstState();
    const isOwn = mode === 'local_server';
    const scale = isOwn ? SCALE_OF_OWN_SERVER : TRIES_OF_REMOTE_SERVER;

    async function check() {
      for (let attempt = 1; !isCancelled && (isOwn || attempt <= scale); attempt += 1) {
        const progress = Math.min(96, Math.max(8, Math.round((attempt / scale) * 100)));
        setReadiness({ state: 'checking', progress, status: getBootStatusText(mode, attempt), mode });
        const answer = probeServerHealth().then(isHealthy => {
          isThere ||= isHealthy;
        });
        await Promise.race([answer, pause(TRY)]);
        if (isCancelled) return;
        if (isThere) return setReadiness({ ...READY, mode });
        await pause(PAUSE);
      }
      const status = mode === 'network_worker' ? 'startUp.noNetworkDesc' : 'startUp.noServerDesc';
      if (!isCancelled) setReadiness({ state: 'failed', progress: 100, status, mode });
    }

    if (state === 'checking') check();
    else setReadiness(firstState);
    return () => {
      isCancelled = true;
    };
  }, [round]);

  return { ...readiness, retry: () => setRound(round + 1) };
}
