import './older/standIns.ts';
import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import '../shell/ui/tokens.css';
import '../shell/ui/ground.css';
import '../shell/ui/text.css';
import '../shell/ui/layout.css';
import '../shell/ui/surfaces.css';
import '../shell/ui/contrast.css';
import { recoverLasting } from '../shell/disk.ts';
import { watchSent } from '../shell/sending/sendOnce.ts';
import { followOtherWindows, restoreSession } from '../shell/session/session.ts';
import { asksOwnServer, isLocalServerMode } from '../shell/start/device.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from '../shell/start/phone.ts';
import { watchTerminalSwitches } from '../shell/start/terminalSwitches.ts';
import { storedLanguage } from '../shell/texts/language.ts';
import { setLanguage } from '../shell/texts/useTexts.ts';
import { guardPresses } from '../shell/ui/presses.ts';
import { guardWayBack } from '../shell/ui/wayBack.ts';
import { App } from './App.tsx';
import { getFirstAccessiblePath } from './menu.ts';

applyServerPowerMode(isLocalServerMode());
if (isLocalServerMode() || asksOwnServer()) ensureEmbeddedServerStarted();

guardPresses();
guardWayBack();
watchTerminalSwitches();
// If the dictionary cannot be loaded, the texts stay Spanish.
const languageLoaded = setLanguage(storedLanguage()).catch(console.error);
const wasPowerCut = await recoverLasting();
restoreSession(getFirstAccessiblePath);
followOtherWindows();
watchSent(wasPowerCut);
await languageLoaded;

const root = document.querySelector('#root');
if (root) createRoot(root).render(<App />);
