import type { ReadAccess } from '@vantora/account/access.ts';
import { signedInRequest } from '@vantora/account/signedInRequest.ts';
import { request } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';

/** Why a kit's file is not to be had: the end of a sentence that begins with its name. */
export class KitFileRefusal extends Error {
  override name = 'KitFileRefusal';
}

/** How the references of files begin that the service itself keeps. */
export const STORED = '_s3/';

const missing = [403, 404, 410];

export type KitMediaSource = (reference: string, signal: AbortSignal) => Promise<Response | null>;

/**
 * Opens a kit's file by its reference: one that the service keeps, or a web address that a scan has found. Kits are shared,
 * so an address may be anybody's: only the service's own host may be one that others cannot reach.
 */
export function createKitMediaSource(access: ReadAccess, fetch: typeof request = request): KitMediaSource {
  const ask = signedInRequest({ access, host: 'snipfoldApi', timeoutMs: 10 * 60_000, tag: 'brand kits', fetch });

  async function follow(link: string, base: string | undefined, signal: AbortSignal): Promise<Response | null> {
    if (!URL.canParse(link, base)) return null;
    const address = new URL(link, base);
    const isService = base !== undefined && address.origin === new URL(base).origin;
    if (!isService && address.protocol !== 'https:') return null;
    return fetch(address, { signal, publicOnly: !isService });
  }

  return async (reference, signal) => {
    const base = (await access())?.snipfoldApi;
    if (!reference.startsWith(STORED)) return follow(reference, base, signal);
    const names = reference.split('/');
    if (names.some((name) => name === '.' || name === '..')) return null;
    const path = `/v1/brand/media/${names.map(encodeURIComponent).join('/')}`;
    const { response } = await ask('GET', path, undefined, { label: '/v1/brand/media/{path}', signal, mayLead: true });
    const link = response.headers.get('location');
    if (response.ok) return response;
    await response.body?.cancel();
    if (response.status >= 300 && response.status < 400 && link) return follow(link, base, signal);
    if (missing.includes(response.status)) return null;
    if (response.status === 413) throw new KitFileRefusal('is too large for Snipfold to serve');
    throw new Error(`media route answered ${response.status}`);
  };
}
