/*
 * Keeps a generated page in step with the cameras: whenever the status of a lined-up project is
 * read, a mark in the page is compared with the present cameras, and the page is written again if
 * they differ.
 */
import { buildLanesPage, LANES_PAGE } from '@vantora/podcast/episode/lanesPage.ts';
import { readOnce } from '@vantora/podcast/readOnce.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';

const madeFrom = (html: string) => /<meta name="cameras" content="(\w+)">/.exec(html)?.[1];

/** The page with all cameras follows them: it is made anew when one is moved, and else left as somebody has changed it. */
export function keepLanes(host: Host): void {
  const podcast = podcastOf(host);
  const { histories } = studioOf(host);
  const write = async (project: Folder, html: string) => {
    await histories.amend(project, [LANES_PAGE], () => writeInside(project, LANES_PAGE, html));
    podcast.tell(project);
  };
  podcast.addFields(async (project, cameras) => {
    // Hashed from the page without its mark, since the mark holds this very value.
    const sign = contentHash(buildLanesPage(cameras)).slice(0, 16);
    const known = await readOnce(project, LANES_PAGE, madeFrom);
    // Not awaited, so the status is not held up. `tell` then asks again, and by that time the mark
    // matches and the page is listed.
    if (known !== sign)
      write(project, buildLanesPage(cameras, { head: `<meta name="cameras" content="${sign}">` })).catch(
        (failure: unknown) => noteError(failure, 'keepLanes'),
      );
    return known === undefined ? {} : { lanes: LANES_PAGE };
  });
}
