import { apiConfig, hasJoinedAnotherServer, isLocalServerMode, isLoopbackServerUrl } from './device.ts';

/** With which server this page works, for people. */
export function getConnectionInfo() {
  const server = apiConfig.apiBaseUrl || location.origin;
  const isOwn = isLocalServerMode() || isLoopbackServerUrl(server);
  const mode = hasJoinedAnotherServer() || !isOwn ? 'remote' : 'local';
  return {
    mode,
    // Where the texts about it stand.
    modeLabel: `connection.${mode}.mode`,
    sourceLabel: `connection.source.${sourceOf(mode)}`,
    serverLabel: `connection.${mode}.server`,
    databaseLabel: `connection.${mode}.database`,
    details: `connection.${mode}.details`,
    apiBaseUrl: apiConfig.apiBaseUrl,
    /** The machine that serves this page, for `serverLabel`. */
    machine: new URL(server).hostname,
  } as const;
}

function sourceOf(mode: 'remote' | 'local') {
  if (hasJoinedAnotherServer()) return 'device';
  if (isLocalServerMode()) return 'own';
  if (!apiConfig.apiBaseUrl) return 'page';
  return mode === 'remote' ? 'build' : 'standard';
}
