import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { basename } from 'node:path';

/** A clip may move like somebody in another video, but not show them: each such guide needs a picture of who is seen instead. */
export async function checkGuides(
  project: Folder,
  { reference_videos: guides = [], references: pictures = [] }: VideoRequest,
  showsPeople: (file: string) => Promise<boolean>,
): Promise<void> {
  let count = 0;
  for (const guide of guides) {
    if (!(await showsPeople(await insideProject(project, guide)))) continue;
    if (++count > pictures.length)
      throw new Refusal(
        `${basename(guide)} shows people. Add a picture of whoever shall be seen instead, one for each such video.`,
      );
  }
}
