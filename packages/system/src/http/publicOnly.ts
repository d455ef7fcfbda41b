import { type LookupAddress, lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';
import { isPrivateHost } from './privateAddress.ts';

const refuse = (host: string) => new Error(`${host} is no public address.`);

/** Looks a name up, and fails for one that leads to this computer or its network. */
export const publicLookup: LookupFunction = (host, options, answer) =>
  lookup(host, { ...options, all: true }, (failure, found) => {
    if (failure) return answer(failure, '', 0);
    const [first] = found;
    if (!first || found.some(({ address }) => isPrivateHost(address))) answer(refuse(host), '', 0);
    else if (options.all) answer(null, found);
    else answer(null, first.address, first.family);
  });

/**
 * An address in numbers is looked up by nobody. `isNamedElsewhere`: a proxy will look the name up; where this computer
 * knows it as well, that counts.
 */
export async function assertPublic({ hostname }: URL, { isNamedElsewhere = false } = {}): Promise<void> {
  if (isPrivateHost(hostname)) throw refuse(hostname);
  if (!isNamedElsewhere) return;
  const found = await new Promise<LookupAddress[]>((settle) =>
    lookup(hostname.replaceAll(/^\[|\]$/g, ''), { all: true }, (failure, all) => settle(failure ? [] : all)),
  );
  if (found.some(({ address }) => isPrivateHost(address))) throw refuse(hostname);
}
