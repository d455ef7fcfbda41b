/*
 * Answers the page's calls to match an episode's cameras, give them one look, or preview a look.
 * The two that set grades go through unlessStopped, which asks for the flag and gives a stop its
 * own answer. The preview goes straight through answered and asks for no flag here.
 */
import type { podcastColourBridge } from '@vantora/studio-contracts/bridge/areas/podcast/colour.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Graded } from '@vantora/studio-contracts/podcast/grade.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { answered } from './answered.ts';
import { colourOf } from './colourService.ts';

export function buildColourHandlers(host: Host): Handlers<typeof podcastColourBridge> {
  const colour = colourOf(host);
  const { check } = projectsOf(host).open;

  /** What the person has stopped is no failure. */
  async function unlessStopped(what: string, path: Folder, work: (project: Folder) => Promise<Graded>) {
    // The flag and the path are tested inside the callback, so a refusal by either comes back as
    // an answer.
    const answer = await answered(what, async () => {
      if (flagNow('desktop-podcast-grade') !== true)
        throw new Refusal("Colour grades aren't available in this version of Vantora.");
      return work(await check(path));
    });
    // Only the code 'stopped' is turned into another shape; other refusals and failures keep their
    // sentence for the page.
    return !answer.ok && answer.code === 'stopped' ? ({ stopped: true } as const) : answer;
  }

  return {
    'podcast:grade': (_event, path) => unlessStopped('gradeEpisode', path, colour.grade),
    'podcast:gradeLook': (_event, path, look) =>
      unlessStopped('gradeLook', path, (project) => colour.gradeLook(project, look)),
    'podcast:previewLook': (_event, path, look) =>
      answered('previewLook', async () => colour.previewLook(await check(path), look)),
  };
}
