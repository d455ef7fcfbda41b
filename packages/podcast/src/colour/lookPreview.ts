/*
 * Makes two stills of the first camera, plain and with a look, and returns them as data addresses
 * along with the centre of the largest face. A request is first sought by a key made of what it
 * depends on. On a miss the work runs under a lock on the camera's preview file, and its promise
 * is kept at once, so that equal requests share one run.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import { largestOf } from '@vantora/footage/faces/face.ts';
import { gradeLookOf } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Point, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createRecentlyUsed } from '@vantora/studio-server/media/recentlyUsed.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { previewPath } from './cameraStills.ts';
import { noEpisode, previewGrade } from './colorist.ts';
import { lanedCameras, readGrades } from './laneGrades.ts';

export interface LookPreview {
  /** Pictures as `data:` addresses: all looks write to the same files. */
  before: string;
  after: string;
  focus: Point | null;
}

/**
 * Holds promises, not results: a request that comes while the stills are still being made finds
 * the entry and waits for it.
 */
const known = createRecentlyUsed<{ preview: Promise<LookPreview> }>({ count: 40 });

/** What a look makes of the first camera. */
export async function lookPreview(
  project: Folder,
  id: string,
  { lookAt, tone }: { lookAt: LookAt | undefined; tone: boolean },
): Promise<LookPreview> {
  const look = gradeLookOf(id);
  if (!look) throw new Refusal('There is no such look.');
  const [camera] = await lanedCameras(project);
  if (camera === undefined) throw new Refusal(noEpisode);
  const { cameras, matches } = await readGrades(project);
  // The camera's own grade and match are part of the key, so a changed grade gives a new preview
  // under the same look.
  const key = JSON.stringify([project, camera, id, tone, cameras[camera], matches?.[camera]]);
  const before = known.get(key);
  if (before) return before.preview;
  // One after another: each writes the camera's preview.
  const preview = withFileLock(join(project, previewPath(camera, '')), async () => {
    // With `tone` the camera's own grade stays and the look goes in as `after`; without it the
    // look takes the grade's place.
    const ask = { count: 1, replace: true, tone, ...(tone && { after: look.grade }) };
    const made = await previewGrade(project, camera, tone ? {} : look.grade, ask);
    const [still] = made.before;
    const seen = await lookAt?.(join(project, still!), 0);
    const face = seen && largestOf(seen.faces);
    // Middle of the face as a share of the picture: x 200 and w 100 in a width of 1000 give 0.25.
    const focus = face
      ? { x: (face.x + face.w / 2) / seen.size.width, y: (face.y + face.h / 2) / seen.size.height }
      : null;
    // Both files are read before the lock is let go, as the next look overwrites them.
    return { before: await asAddress(project, still!), after: await asAddress(project, made.after[0]!), focus };
  });
  known.keep(key, { preview });
  // A failure is not kept, so the next request tries anew; this caller still gets the error
  // through `preview`.
  preview.catch(() => known.forget(key));
  return preview;
}

const asAddress = async (project: Folder, path: ProjectPath) =>
  `data:image/${path.endsWith('.png') ? 'png' : 'jpeg'};base64,${(await readInside(project, path)).toString('base64')}`;
