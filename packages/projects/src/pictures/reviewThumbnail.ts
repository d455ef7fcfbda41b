import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { fetchJpeg } from '@vantora/system/http/fetchJpeg.ts';
import { request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

/** What the service tells of a project that is out for review. */
export interface ReviewProject {
  project_id: string;
  latest_ready_version_id?: string | null;
  latest_ready_thumbnail?: { version_id: string; expires_at: string; url: string } | null;
}

export interface ThumbnailSource {
  /** The same for every address that is signed for this picture. */
  key: string;
  url: string;
  expiresAt: Epoch;
}

const largestBytes = 4 * 1024 * 1024;
const kept = { images: 32, bytes: 8 * 1024 * 1024 };
const atOnce = 8;

/**
 * Where the picture of the latest version lies; nothing for one of an older version, or an address that is no good.
 * `service`: the origin of a service on this computer, which has no https.
 */
export function thumbnailSource(review: ReviewProject, service?: string): ThumbnailSource | undefined {
  const { version_id, expires_at = '', url = '' } = review.latest_ready_thumbnail ?? {};
  const expiresAt = Date.parse(expires_at);
  if (!version_id || version_id !== review.latest_ready_version_id || !(expiresAt > Date.now()) || !URL.canParse(url)) {
    return undefined;
  }
  const { protocol, username, password, origin, pathname } = new URL(url);
  if ((protocol !== 'https:' && origin !== service) || username || password) return undefined;
  return { key: contentHash([review.project_id, version_id, origin + pathname].join(':')), url, expiresAt };
}

/** Fetches the pictures as data addresses, a few at a time, and keeps those that were asked for last. */
export function createThumbnailCache(ask = request) {
  const images = new Map<string, string>();
  const underWay = new Map<string, Promise<string | null>>();
  const inSlot = createSlots(atOnce);

  /** A character takes two bytes. */
  function keep(key: string, image: string): string {
    images.delete(key);
    if (image.length * 2 <= kept.bytes) images.set(key, image);
    const bytes = () => [...images.values()].reduce((sum, { length }) => sum + length * 2, 0);
    for (const oldest of images.keys()) if (images.size > kept.images || bytes() > kept.bytes) images.delete(oldest);
    return image;
  }

  return async ({ key, url }: ThumbnailSource): Promise<string | null> => {
    const known = images.get(key);
    if (known) return keep(key, known);
    if (underWay.has(key)) return underWay.get(key)!;
    const fetching = inSlot(async () => keep(key, await fetchJpeg(url, largestBytes, ask)))
      .catch((failure: unknown) => {
        noteError(failure, 'reviewThumbnail', { stage: 'review-thumbnail', reason: 'unavailable' });
        return null;
      })
      .finally(() => underWay.delete(key));
    underWay.set(key, fetching);
    return fetching;
  };
}
