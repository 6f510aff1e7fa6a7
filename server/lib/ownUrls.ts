import { networkInterfaces } from 'node:os';
import { settings } from '../config/settings.ts';

/** Where other devices of the shop find this server. */
export const ownUrls = (): string[] =>
  Object.values(networkInterfaces())
    .flatMap(addresses => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => `http://${address}:${Number(settings.port)}`);
