import { BlockList } from 'node:net';

/** Loopback and private network ranges. */
export const privateNetworks = new BlockList();

const IPV4 = '0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.168.0.0/16';
const IPV6 = '::/127 fc00::/7 fe80::/10';

for (const [kind, networks] of Object.entries({ ipv4: IPV4, ipv6: IPV6 })) {
  for (const network of networks.split(' ')) {
    const [address = '', prefix] = network.split('/');
    privateNetworks.addSubnet(address, Number(prefix), kind as 'ipv4' | 'ipv6');
  }
}
