import {
  beginLocalServerSetup,
  hasJoinedAnotherServer,
  isLocalServerMode,
  isWebDeployment,
  resetToFrontOnlyMode,
} from '../shell/start/device.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from '../shell/start/phone.ts';

/** Switches to the device's own server, on which a new company is created. A client from a web host keeps its host. */
export function switchToOwnServer() {
  if (isWebDeployment()) return;
  const usesAnotherServer = hasJoinedAnotherServer();
  if (!isLocalServerMode()) {
    resetToFrontOnlyMode();
    beginLocalServerSetup();
  }
  // Until it reloads, this page uses the other server, and would create the company there.
  if (usesAnotherServer) return location.reload();
  applyServerPowerMode(true);
  ensureEmbeddedServerStarted();
}
