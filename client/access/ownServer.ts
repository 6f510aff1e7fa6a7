import {
  beginLocalServerSetup,
  hasJoinedAnotherServer,
  isLocalServerMode,
  isWebDeployment,
  resetToFrontOnlyMode,
} from '../shell/start/device.ts';
import { applyServerPowerMode, ensureEmbeddedServerStarted } from '../shell/start/phone.ts';

/** A company is created on the device itself, unless the page came from a web host. */
export function becomeOwnServer() {
  if (isWebDeployment()) return;
  const belongsElsewhere = hasJoinedAnotherServer();
  if (!isLocalServerMode()) {
    resetToFrontOnlyMode();
    beginLocalServerSetup();
  }
  // This page still talks to the other server: the company would be created there.
  if (belongsElsewhere) return location.reload();
  applyServerPowerMode(true);
  ensureEmbeddedServerStarted();
}
