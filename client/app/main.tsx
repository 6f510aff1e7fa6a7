/*
 * Starts the client: sets up the device's server and the page-wide guards, restores the stored
 * state and session, and renders App last. The polyfills are the first import, so they are
 * evaluated before the other modules.
 */
import './polyfills/loadPolyfills.ts';
import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import '../shell/ui/tokens.css';
import '../shell/ui/ground.css';
import '../shell/ui/text.css';
import '../shell/ui/layout.css';
import '../shell/ui/surfaces.css';
import '../shell/ui/contrast.css';
import { recoverAfterPowerCut } from '../shell/durableStorage.ts';
import { watchOutbox } from '../shell/outbox/sendEntry.ts';
import { followOtherWindows, restoreSession } from '../shell/session/session.ts';
import { asksOwnServer, isLocalServerMode } from '../shell/start/device.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from '../shell/start/phone.ts';
import { watchTerminalSwitches } from '../shell/start/terminalSwitches.ts';
import { storedLanguage } from '../shell/texts/language.ts';
import { setLanguage } from '../shell/texts/useTexts.ts';
import { guardBackNavigation } from '../shell/ui/dialogHistory.ts';
import { guardPresses } from '../shell/ui/guardPresses.ts';
import { watchVisibleArea } from '../shell/ui/visibleArea.ts';
import { App } from './App.tsx';
import { getFirstAccessiblePath } from './menu.ts';

// Called in both cases, so the mode is also set to false when the device is not its own server.
applyServerPowerMode(isLocalServerMode());
if (isLocalServerMode() || asksOwnServer()) ensureEmbeddedServerStarted();

guardPresses();
guardBackNavigation();
watchVisibleArea();
watchTerminalSwitches();
// If the dictionary cannot be loaded, the texts stay Spanish.
const languageLoaded = setLanguage(storedLanguage()).catch(console.error);
/**
 * The session and the outbox wait for this recovery, and the outbox also needs its result.
 * Meanwhile the dictionary goes on loading.
 */
const wasPowerCut = await recoverAfterPowerCut();
restoreSession(getFirstAccessiblePath);
followOtherWindows();
watchOutbox(wasPowerCut);
// Awaited just before rendering, so the first screen has its texts. A failure was caught above and
// does not stop the start.
await languageLoaded;

const root = document.querySelector('#root');
if (root) createRoot(root).render(<App />);
