import { networkInterfaces } from 'node:os';
import { settings } from '../config/settings.ts';

/** The addresses of this server for other devices in the local network. */
export const ownUrls = (): string[] =>
  Object.values(networkInterfaces())
    .flatMap(addresses => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => `http://${address}:${Number(settings.port)}`);
