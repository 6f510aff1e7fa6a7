import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import { App } from './App.tsx';
import { getFirstAccessiblePath } from './menu.ts';
import { followOtherWindows, restoreSession } from './session/session.ts';
import { isLocalServerMode } from './start/device.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from './start/phone.ts';
import { storedLanguage } from './texts/language.ts';
import { setLanguage } from './texts/useTexts.ts';
import './ui/tokens.css';
import './ui/ground.css';
import './ui/controls.css';

const isOwnServer = isLocalServerMode();
applyServerPowerMode(isOwnServer);
if (isOwnServer) ensureEmbeddedServerStarted();

restoreSession(user => getFirstAccessiblePath(user) !== undefined);
followOtherWindows();
// Without its dictionary the client speaks Spanish.
await setLanguage(storedLanguage()).catch(console.error);

const root = document.querySelector('#root');
if (root) createRoot(root).render(<App />);
