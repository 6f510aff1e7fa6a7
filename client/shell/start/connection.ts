import { apiConfig, hasJoinedAnotherServer, isLocalServerMode, isLoopbackServerUrl } from './device.ts';

/** Describes the server of this page to the user. */
export function getConnectionInfo() {
  const server = apiConfig.apiBaseUrl || location.origin;
  const isOwn = isLocalServerMode() || isLoopbackServerUrl(server);
  const mode = hasJoinedAnotherServer() || !isOwn ? 'remote' : 'local';
  return {
    mode,
    // Keys of the texts.
    modeLabel: `connection.${mode}.mode`,
    sourceLabel: `connection.source.${sourceOf(mode)}`,
    serverLabel: `connection.${mode}.server`,
    databaseLabel: `connection.${mode}.database`,
    details: `connection.${mode}.details`,
    apiBaseUrl: apiConfig.apiBaseUrl,
    /** Host name of the server, for `serverLabel`. */
    machine: new URL(server).hostname,
  } as const;
}

function sourceOf(mode: 'remote' | 'local') {
  if (hasJoinedAnotherServer()) return 'device';
  if (isLocalServerMode()) return 'own';
  if (!apiConfig.apiBaseUrl) return 'page';
  return mode === 'remote' ? 'build' : 'standard';
}
