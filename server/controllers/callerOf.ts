import { isIPv6 } from 'node:net';
import type { Request } from 'express';
import { settings } from '../config/settings.ts';
import { ownNetwork } from '../lib/ownNetwork.ts';
import type { Caller } from '../services/access/passwordTries.ts';

/** Who asks, as far as he cannot choose it: a forwarded address is only a claim, unless the proxies are named. */
export function callerOf({ ip, socket }: Request): Caller {
  const given = (settings.trustedProxies.length > 0 ? ip : socket.remoteAddress) ?? '';
  const address = given.replace(/^::ffff:(?=[\d.]+$)/i, '');
  if (!isIPv6(address)) return { address, connection: address };
  const connection = networkOf(address);
  // The tills beside the server share one network, and are told apart all the same.
  return { address: ownNetwork.check(address, 'ipv6') ? address : connection, connection };
}

/** The first four groups. Whoever has an IPv6 address has all that begin with them. */
function networkOf(address: string): string {
  const [start = [], end = []] = address.split('::').map(part => part.split(':').filter(Boolean));
  const zeros = Array(8 - start.length - end.length).fill('0');
  return [...start, ...zeros, ...end].slice(0, 4).join(':');
}
