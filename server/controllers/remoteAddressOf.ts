import { isIPv6 } from 'node:net';
import type { Request } from 'express';
import { settings } from '../config/settings.ts';
import { privateNetworks } from '../lib/privateNetworks.ts';
import type { RemoteAddress } from '../services/access/passwordRateLimiter.ts';

/**
 * Network address of the client, for rate limits. Without configured proxies, a forwarded address is ignored, because
 * clients can forge it.
 */
export function remoteAddressOf({ ip, socket }: Request): RemoteAddress {
  const given = (settings.trustedProxies.length > 0 ? ip : socket.remoteAddress) ?? '';
  const address = given.replace(/^::ffff:(?=[\d.]+$)/i, '');
  if (!isIPv6(address)) return { address, connection: address };
  const connection = networkOf(address);
  // Terminals in the server's own network share one prefix, so there the full address identifies the device.
  return { address: privateNetworks.check(address, 'ipv6') ? address : connection, connection };
}

/** The /64 prefix of an IPv6 address. A client can usually choose any address within its prefix. */
function networkOf(address: string): string {
  const [start = [], end = []] = address.split('::').map(part => part.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  return [...start, ...zeros, ...end].slice(0, 4).join(':');
}
