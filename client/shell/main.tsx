import { createRoot } from 'react-dom/client';
import '@fontsource-variable/inter/opsz.css';
import { App } from './App.tsx';
import { isLocalServerMode } from './device.ts';
import { getFirstAccessiblePath } from './permissions.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from './phone.ts';
import { restoreSession } from './session.ts';
import { storedLanguage } from './texts/language.ts';
import { setLanguage } from './texts/useTexts.ts';
import './ui/tokens.css';
import './ui/ground.css';
import './ui/controls.css';

// After an update of the server, the code of a screen has another name: the new page knows it.
window.addEventListener('vite:preloadError', () => location.reload(), { once: true });

const isOwnServer = isLocalServerMode();
applyServerPowerMode(isOwnServer);
if (isOwnServer) ensureEmbeddedServerStarted();

restoreSession(user => getFirstAccessiblePath(user) !== undefined);
// Without its dictionary the client speaks Spanish.
await setLanguage(storedLanguage()).catch(console.error);

const root = document.querySelector('#root');
if (root) createRoot(root).render(<App />);
