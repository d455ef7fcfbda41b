import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';

/** In the place of a picture that there is none of. */
export const mediaIcons = { video: 'film', image: 'image', audio: 'wave', font: 'font', other: 'file' } as const;

type Pictured = Pick<ListedMedia, 'path' | 'kind' | 'modifiedAtMs' | 'durationSeconds' | 'missing'>;

/** Many recordings begin black, or with somebody who walks away from the camera. */
const STILL_AT = 3;

/**
 * Addresses of a small picture of a file, the best first: made by the app for what a page could not show itself. None
 * for sounds, fonts and texts.
 */
export function smallPicturesOf(projectId: string, media: Pictured, longestSide = 240): string[] {
  const { path, kind, modifiedAtMs, durationSeconds, missing } = media;
  if (missing) return [];
  const addressOf = (route: 'image-thumbnail' | 'thumbnail', asked = {}) =>
    projectAddress(projectId, route, path, { v: modifiedAtMs, ...asked });
  if (kind === 'image' && /\.jpe?g$/i.test(path)) return [addressOf('image-thumbnail')];
  if (kind !== 'video') return [];
  // Some recordings can only be read from their beginning.
  const moments = [Math.min(STILL_AT, (durationSeconds ?? 0) / 2), 0];
  return moments.map((at) => addressOf('thumbnail', { t: at, w: longestSide, h: longestSide }));
}
