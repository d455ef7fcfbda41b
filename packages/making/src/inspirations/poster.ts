import { request, readBody } from '@vantora/system/http/request.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';

export interface Poster {
  bytes: Buffer;
  type: string;
  /** Width over height. */
  shape: number;
}

const mostBytes = 12 * 1024 * 1024;
const longestMs = 10_000;
const side = 960;
/** What is drawn by a script or a page is no picture here. */
const rasters = new Set(['jpeg', 'png', 'webp', 'gif', 'heif', 'tiff']);

/** A small copy of a picture, which holds nothing but its pixels; nothing for what is no picture. */
export async function posterFrom(bytes: Uint8Array): Promise<Poster | undefined> {
  try {
    const picture = await openPicture(bytes);
    if (!rasters.has((await picture.metadata()).format ?? '')) return undefined;
    const small = picture.autoOrient().resize({ width: side, height: side, fit: 'inside', withoutEnlargement: true });
    const { data, info } = await small.webp({ quality: 82 }).toBuffer({ resolveWithObject: true });
    return { bytes: data, type: 'image/webp', shape: info.width / info.height };
  } catch {
    return undefined;
  }
}

/** What an address holds: the picture itself, or where it lies on the web. A save does without one that cannot be had. */
export async function fetchPoster(address: string, signal: AbortSignal): Promise<Poster | undefined> {
  const [, how, data] = /^data:([^,]*),(.*)$/s.exec(address) ?? [];
  if (data !== undefined)
    return posterFrom(how?.endsWith(';base64') ? Buffer.from(data, 'base64') : Buffer.from(decodeURIComponent(data)));
  if (!address.startsWith('https:')) return undefined;
  try {
    const headers = { accept: 'image/*' };
    const answer = await request(address, { headers, publicOnly: true, timeoutMs: longestMs, signal });
    if (answer.ok) return await posterFrom(await readBody(answer, mostBytes, signal));
    await answer.body?.cancel();
  } catch (failure) {
    console.warn('[inspirations] no poster:', String(failure));
  }
  return undefined;
}
