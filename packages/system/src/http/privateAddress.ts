/*
 * Tells from the written host alone, with no lookup, whether it is private: addresses are compared
 * with ranges loaded once, names judged by their ending or a missing dot.
 */
import { BlockList, isIP } from 'node:net';

const notPublic = new BlockList();
const ranges =
  '0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24 192.168.0.0/16 ' +
  '198.18.0.0/15 224.0.0.0/3 ::/127 fc00::/7 fe80::/10 ff00::/8';
for (const [address = '', bits] of ranges.split(' ').map((range) => range.split('/')))
  notPublic.addSubnet(address, Number(bits), isIP(address) === 4 ? 'ipv4' : 'ipv6');

/** Whether an address, or a host name, stands for this computer or its own network. */
export function isPrivateHost(written: string): boolean {
  // `[::1]` becomes `::1`, and `printer.local.` loses its last dot, so both forms are recognized.
  const host = written.replaceAll(/^\[|\]$|\.$/g, '').toLowerCase();
  const version = isIP(host);
  if (version) return notPublic.check(host, version === 4 ? 'ipv4' : 'ipv6');
  return host !== '' && (!host.includes('.') || /\.(?:localhost|local|internal|lan|home\.arpa)$/.test(host));
}
