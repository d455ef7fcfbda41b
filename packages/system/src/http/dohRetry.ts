import { type LookupFunction, isIPv4 } from 'node:net';

import { Agent, type RequestInit, type Response, fetch } from 'undici';

import { route } from './route.ts';
import { readBody, request } from './request.ts';

export interface LookupFacts {
  /** The system's word for the failure. */
  code?: string;
  /** What the system's lookup gave, if anything. */
  address?: string;
  dohAddress?: 'same_as_doh' | 'differs_from_doh';
  dohFailed?: true;
}

export interface DohSettings {
  /** A resolver that answers in JSON. Without one nothing is tried. */
  service: string | undefined;
  /** Only the app's own names are told to it. */
  ownHosts: readonly string[];
}

/** No name was found, or a filter gave one that leads nowhere. */
const lookupFailures = ['ENOTFOUND', 'EAI_AGAIN', 'EAI_FAIL', 'ECONNREFUSED'];

/**
 * Sends a request again to where DNS over HTTPS says that its host is. The certificate is checked as ever. Never fails;
 * `facts` is told what was found.
 */
export async function dohRetry(
  address: URL,
  init: Omit<RequestInit, 'dispatcher'>,
  facts: LookupFacts,
  { service, ownHosts }: DohSettings,
): Promise<Response | undefined> {
  if (!service || !ownHosts.includes(address.hostname) || !lookupFailures.includes(facts.code ?? '')) return undefined;
  const found = await lookUp(service, address.hostname).catch((): string[] => []);
  if (!found.length) return undefined;
  if (facts.address) facts.dohAddress = found.includes(facts.address) ? 'same_as_doh' : 'differs_from_doh';
  if (found.every((one) => one === facts.address) || (await route(address).catch(() => undefined))) return undefined;

  const lookup: LookupFunction = (_host, { all }, answer) =>
    all
      ? answer(
          null,
          found.map((one) => ({ address: one, family: 4 })),
        )
      : answer(null, found[0]!, 4);
  const dispatcher = new Agent({ connect: { lookup, timeout: 10_000 } });
  try {
    return await fetch(address, { ...init, dispatcher });
  } catch {
    facts.dohFailed = true;
    return undefined;
  } finally {
    void dispatcher.close(); // once the answer has been read
  }
}

async function lookUp(service: string, name: string): Promise<string[]> {
  const query = new URLSearchParams({ name, type: 'A' });
  const answer = await request(`${service}?${query}`, { headers: { accept: 'application/dns-json' }, timeoutMs: 4000 });
  const { Answer = [] } = JSON.parse(String(await readBody(answer, 1 << 16))) as { Answer?: { data?: unknown }[] };
  return Answer.map(({ data }) => String(data)).filter((data) => isIPv4(data));
}
