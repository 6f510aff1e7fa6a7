import { useEffect, useState } from 'react';
import type { TextKey } from '../texts/translator.ts';
import { apiConfig, type ConnectionMode, getConnectionMode, needsServerReadinessCheck } from './device.ts';

const PROBE_TIMEOUT_MS = 20_000;
/** Time until the next attempt begins. A late response to an earlier attempt counts, too. */
const ATTEMPT_MS = 900;
const PAUSE_MS = 550;
const MAX_REMOTE_ATTEMPTS = 22;
/** The device's own server is awaited without limit. The progress bar is full near this attempt. */
const FULL_BAR_ATTEMPTS = 82;
const LATE_START_ATTEMPT = 55;

interface ServerReadiness {
  state: 'checking' | 'ready' | 'failed';
  progress: number;
  status: TextKey;
  mode: ConnectionMode;
}

/** True if a server responds now. Under a path, such as "/login", it would respond with its page instead. */
export async function probeServerHealth(address = apiConfig.apiBaseUrl): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    const response = await fetch(`${address}/health`, { cache: 'no-store', signal });
    return response.ok && (await response.json()).success === true;
  } catch {
    return false;
  }
}

/** Text of the progress, by the number of the attempt. */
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
  if (attempt < LATE_START_ATTEMPT) return 'startUp.local.fourth';
  return attempt % 12 === 0 ? 'startUp.stillStarting' : 'startUp.local.fifth';
}

const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

const READY = { state: 'ready', progress: 100, status: 'startUp.ready' } as const;

function firstState(): ServerReadiness {
  const mode = getConnectionMode();
  if (!needsServerReadinessCheck()) return { ...READY, mode };
  return { state: 'checking', progress: 8, status: 'startUp.preparing', mode };
}

/** Polls the server until it responds. A remote server counts as unreachable after half a minute. */
export function useServerReadiness() {
  const [readiness, setReadiness] = useState(firstState);
  const [round, setRound] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each round runs the check again
  useEffect(() => {
    let isCancelled = false;
    let hasAnswered = false;
    const { state, mode } = firstState();
    const isOwn = mode === 'local_server';
    const scale = isOwn ? FULL_BAR_ATTEMPTS : MAX_REMOTE_ATTEMPTS;

    async function check() {
      for (let attempt = 1; !isCancelled && (isOwn || attempt <= scale); attempt += 1) {
        const progress = Math.min(96, Math.max(8, Math.round((attempt / scale) * 100)));
        setReadiness({ state: 'checking', progress, status: getBootStatusText(mode, attempt), mode });
        const answer = probeServerHealth().then(isHealthy => {
          hasAnswered ||= isHealthy;
        });
        await Promise.race([answer, pause(ATTEMPT_MS)]);
        if (isCancelled) return;
        if (hasAnswered) return setReadiness({ ...READY, mode });
        await pause(PAUSE_MS);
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
