import { apiConfig, hasJoinedAnotherServer, isLocalServerMode, isLoopbackServerUrl } from './device.ts';

/** With which server this page works, for people. */
export function getConnectionInfo() {
  const isOwn = isLocalServerMode() || isLoopbackServerUrl(apiConfig.apiBaseUrl);
  const mode = hasJoinedAnotherServer() || !isOwn ? 'remote' : 'local';
  return {
    mode,
    // Where the texts about it stand.
    modeLabel: `connection.${mode}.mode`,
    sourceLabel: `connection.source.${mode === 'remote' ? remoteSource() : localSource()}`,
    serverLabel: `connection.${mode}.server`,
    databaseLabel: `connection.${mode}.database`,
    details: `connection.${mode}.details`,
    apiBaseUrl: apiConfig.apiBaseUrl,
  } as const;
}

const localSource = () => (isLocalServerMode() ? 'own' : 'standard');

function remoteSource() {
  if (hasJoinedAnotherServer()) return 'device';
  return apiConfig.apiBaseUrl ? 'build' : 'page';
}
