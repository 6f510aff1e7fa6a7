import type { TextKey } from '../texts/translator.ts';
import { apiConfig, hasJoinedAnotherServer, isLocalServerMode, isLoopbackServerUrl } from './device.ts';

interface ConnectionInfo {
  mode: 'remote' | 'local';
  /** Where the texts about it stand. */
  modeLabel: TextKey;
  sourceLabel: TextKey;
  serverLabel: TextKey;
  databaseLabel: TextKey;
  details: TextKey;
  apiBaseUrl: string;
  apiUrl: string;
}

/** With which server this page works, for people. */
export function getConnectionInfo(): ConnectionInfo {
  const isOwn = isLocalServerMode() || isLoopbackServerUrl(apiConfig.apiBaseUrl);
  const mode = hasJoinedAnotherServer() || !isOwn ? 'remote' : 'local';
  return {
    mode,
    modeLabel: `connection.${mode}.mode`,
    sourceLabel: `connection.source.${mode === 'remote' ? remoteSource() : localSource()}`,
    serverLabel: `connection.${mode}.server`,
    databaseLabel: `connection.${mode}.database`,
    details: `connection.${mode}.details`,
    ...apiConfig,
  };
}

const localSource = () => (isLocalServerMode() ? 'own' : 'standard');

function remoteSource() {
  if (hasJoinedAnotherServer()) return 'device';
  return apiConfig.apiBaseUrl ? 'build' : 'page';
}
