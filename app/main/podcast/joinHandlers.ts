/*
 * Answers what pages ask about the joins between cuts: blending them again, listing them,
 * previewing a cut, and making one join hard. Each path passes the project check before it is
 * used. Three of the calls run inside `answered`; the listing deals with a bad path itself.
 */
import type { SubjectOf } from '@vantora/footage/takes/personMatte.ts';
import { joinsOf, makeJoinHard } from '@vantora/podcast/joins/makeJoinHard.ts';
import { cutPreview } from '@vantora/podcast/preview/cutPreview.ts';
import type { podcastCutBridge } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { picturesOf } from '../pictures/pictureService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { answered } from './answered.ts';
import { cutWorkOf } from './cutWorkService.ts';
import { podcastOf } from './podcastService.ts';

type Joins = Pick<
  Handlers<typeof podcastCutBridge>,
  'podcast:blendAgain' | 'podcast:joins' | 'podcast:reelPreview' | 'podcast:unjoin'
>;

export function buildJoinHandlers(host: Host): Joins {
  const podcast = podcastOf(host);
  const work = cutWorkOf(host);
  const { writes } = studioOf(host);
  const { check } = projectsOf(host).open;
  return {
    'podcast:blendAgain': (_event, path) =>
      answered('blendAgain', async () => {
        // Anything but a plain `true` refuses, and does so before the path is checked.
        if (flagNow('desktop-podcast') !== true) throw new Refusal("Podcast edit isn't available in this version.");
        await work.blendAgain(await check(path));
      }),

    async 'podcast:joins'(_event, path) {
      // A path that fails the check becomes null for the page instead of an error.
      const project = await check(path).catch(() => undefined);
      return project === undefined ? null : joinsOf(project);
    },

    'podcast:reelPreview': (_event, path, withPerson) =>
      answered('reelPreview', async () => {
        const { engine, models } = picturesOf(host);
        // Nobody waits for a download that they have not asked for.
        const cuts = withPerson && (await models.isHere());
        // Handed on only if a person is wanted and the models are here; otherwise the preview gets
        // undefined in its place.
        const subjectOf: SubjectOf = (frame, signal) => engine.request('followThing', { frame }, signal);
        return cutPreview(await check(path), cuts ? subjectOf : undefined);
      }),

    'podcast:unjoin': (_event, path, key) =>
      answered('unjoin', async () => {
        const project = await check(path);
        // Refuses while a run works on the project, before anything is written. Pages are told
        // only after the join has changed.
        podcast.runs.assertIdle(project);
        await makeJoinHard(project, key, writes);
        podcast.tell(project);
      }),
  };
}
