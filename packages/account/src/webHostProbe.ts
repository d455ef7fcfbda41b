import { request } from '@vantora/system/http/request.ts';
import { track } from '@vantora/system/reports/track.ts';

import { networkCode } from './wire/networkCode.ts';
import { SIGNIN_WIRE } from './wire/signinWire.ts';

const unreachable = new Set([
  ...['ENOTFOUND', 'EAI_AGAIN', 'ECONNREFUSED', 'ECONNRESET', 'ETIMEDOUT', 'EHOSTUNREACH', 'ENETUNREACH'],
  ...['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_SOCKET', 'TimeoutError'],
]);

export const productHosts = Object.entries(SIGNIN_WIRE.sites).flatMap(([site, { api }]) => [site, api]);

/**
 * Notices, once for each launch, that the product's own pages cannot be reached from this computer: it explains a sign-in
 * that never comes back.
 */
export function createWebHostProbe({ addresses = productHosts, ask = request, report = track } = {}) {
  const hosts = new Set(addresses.map((address) => new URL(address).host));
  const probed = new Set<string>();
  let isReported = false;

  const watched = (address: string): string | undefined => {
    const { host, protocol } = URL.canParse(address) ? new URL(address) : { host: '', protocol: '' };
    return protocol === 'https:' && hosts.has(host) ? host : undefined;
  };

  function reportFailure(address: string, failure: unknown) {
    const [host, code] = [watched(address), networkCode(failure)];
    if (!host || !code || isReported || !unreachable.has(code)) return;
    isReported = true;
    report('desktop.web_host_unreachable', { schema_version: 1, host, code });
  }

  return {
    reportFailure,
    /** For each page that the app opens in the person's browser. */
    async probe(address: string): Promise<void> {
      const host = watched(address);
      if (!host || probed.has(host) || isReported) return;
      probed.add(host);
      await ask(`https://${host}/`, { method: 'HEAD', redirect: 'manual', timeoutMs: 5000 }).catch((failure: unknown) =>
        reportFailure(address, failure),
      );
    },
  };
}
