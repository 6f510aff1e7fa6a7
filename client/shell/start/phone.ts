import { readStored } from '../storage.ts';

/** Plugin that runs the server inside the app. */
interface EmbeddedRuntime {
  start(entry: string, done: (error?: unknown) => void, options: { redirectOutputToLogcat: boolean }): void;
}

/** The app's own plugin: keeps the server running in the background, and opens addresses in the browser. */
interface ServerPower {
  setServerPowerMode(mode: { enabled: boolean }): Promise<unknown>;
  getStatus(): Promise<{ enabled: boolean }>;
  openExternalUrl(address: { url: string }): Promise<unknown>;
}

declare global {
  interface Window {
    nodejs?: EmbeddedRuntime;
    Capacitor?: { isNativePlatform(): boolean; Plugins: { LumidoraServerPower?: ServerPower } };
  }
}

const RETRY_MS = 250;
const MAX_RETRIES = 60;

export const isPhoneApp = () => window.Capacitor?.isNativePlatform() ?? false;

export const serverPower = () => (isPhoneApp() ? window.Capacitor?.Plugins.LumidoraServerPower : undefined);

const getEmbeddedServerEntry = () => readStored('lumidora:androidBackendModuleEntry') || 'main.js';

let isStartRequested = false;
let retryTimer: ReturnType<typeof setInterval> | undefined;

/** Starts the server once; true if this call did it. */
function startEmbeddedServer(): boolean {
  if (isStartRequested || !window.nodejs) return false;
  isStartRequested = true;
  const entry = getEmbeddedServerEntry();
  const done = (error?: unknown) => {
    if (!error) return console.info('Vantiro mobile server started', entry);
    console.error('Vantiro mobile server failed to start', error);
    isStartRequested = false;
  };
  window.nodejs.start(entry, done, { redirectOutputToLogcat: true });
  return true;
}

/** Starts the server now, or as soon as the app's runtime is ready. */
export function ensureEmbeddedServerStarted() {
  if (startEmbeddedServer()) return;
  document.addEventListener('deviceready', startEmbeddedServer, { once: true });
  if (retryTimer) return;
  let count = 0;
  retryTimer = setInterval(() => {
    count += 1;
    if (!startEmbeddedServer() && count < MAX_RETRIES) return;
    clearInterval(retryTimer);
    retryTimer = undefined;
  }, RETRY_MS);
}

export async function applyServerPowerMode(enabled: boolean) {
  try {
    await serverPower()?.setServerPowerMode({ enabled });
  } catch (error) {
    console.warn('Vantiro server power mode could not be updated', error);
  }
}

async function getServerPowerStatus(): Promise<{ enabled: boolean }> {
  try {
    return (await serverPower()?.getStatus()) ?? { enabled: false };
  } catch (error) {
    console.warn('Vantiro server power status could not be read', error);
    return { enabled: false };
  }
}

/** Starts the phone's server and keeps it awake, or lets the phone suspend it. Returns whether it stays awake. */
export async function keepServerAwake(enabled: boolean): Promise<boolean> {
  if (enabled) ensureEmbeddedServerStarted();
  await applyServerPowerMode(enabled);
  return (await getServerPowerStatus()).enabled;
}
