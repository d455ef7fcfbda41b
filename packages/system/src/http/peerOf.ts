import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { request } from 'node:https';
import type { TLSSocket } from 'node:tls';

import { route } from './route.ts';

export interface PeerFacts {
  /** Who made its certificate: a firm's or a virus scanner's name tells that the line is tapped. */
  issuer?: string;
  /** Milliseconds since the epoch. */
  validTo: number;
  serverDate: number;
}

/** Who answers for a host, and what time it has there: to explain a refused certificate. Nothing is sent but the question. */
export async function peerOf(host: string, port = 443): Promise<PeerFacts | undefined> {
  if (await route(new URL(`https://${host}:${port}`)).catch(() => undefined)) return undefined; // it would be the proxy
  return new Promise((settle) => {
    const options = { host, port, method: 'HEAD', agent: false, rejectUnauthorized: false };
    const asking = request({ ...options, signal: timeLimit(4000) }, (answer) => {
      const { issuer, valid_to } = (answer.socket as TLSSocket).getPeerCertificate();
      const name = [issuer?.O ?? []].flat().join(' ');
      answer.resume();
      settle({
        ...(name && { issuer: name }),
        validTo: Date.parse(valid_to),
        serverDate: Date.parse(answer.headers.date ?? ''),
      });
    });
    asking.on('error', () => settle(undefined)).end();
  });
}
