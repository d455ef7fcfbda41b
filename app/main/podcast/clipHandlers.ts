/*
 * Answers the page's calls about clips by checking the project and passing on to the clip service.
 * The two reading calls give null when clips are off or the project is not known. The calls that
 * plan, make, trim or turn a clip into a version go through one wrapper, which gives a refusal
 * back as an answer. Cancelling a plan asks for no flag, and a failed check there reaches the page
 * as a failure.
 */
import type { podcastClipsBridge } from '@vantora/studio-contracts/bridge/areas/podcast/clips.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { answered } from './answered.ts';
import { clipsOf } from './clipService.ts';

/**
 * Asked anew at each call. A flag that has no value yet counts as off.
 */
const areOn = () => flagNow('desktop-podcast-clips') === true;

export function buildClipHandlers(host: Host): Handlers<typeof podcastClipsBridge> {
  const clips = clipsOf(host);
  const { check } = projectsOf(host).open;
  const known = (path: Folder) => check(path).catch(() => undefined);

  // The flag and the path are tested inside the callback, so their refusals become answers too.
  // The work must give an object, because its fields are spread beside ok; that is why a single
  // clip is wrapped under a name.
  const answer = <Result extends object>(what: string, path: Folder, work: (project: Folder) => Promise<Result>) =>
    answered(what, async () => {
      if (!areOn()) throw new Refusal("Clips aren't available in this version of Vantora.");
      return work(await check(path));
    });

  return {
    async 'podcast:clips'(_event, path) {
      const project = areOn() ? await known(path) : undefined;
      if (project === undefined) return null;
      // Before there is an episode, there are none.
      return clips.list(project).catch((failure: unknown) => {
        if (failure instanceof Refusal) return [];
        throw failure;
      });
    },
    async 'podcast:poster'(_event, path, id) {
      // The pattern covers the whole id: 'clip-12' passes, 'clip-12/x' does not. A wrong id gives
      // null without the project being looked up.
      const project = areOn() && typeof id === 'string' && /^clip-\d+$/.test(id) ? await known(path) : undefined;
      return project === undefined ? null : clips.poster(project, id);
    },
    'podcast:planClips': (_event, path) => answer('planClips', path, clips.plan),
    async 'podcast:cancelPlanClips'(_event, path) {
      clips.cancelPlan(await check(path));
    },
    'podcast:makeClip': (_event, path, passage, options) =>
      answer('makeClip', path, async (project) => ({ clip: await clips.make(project, passage, options) })),
    'podcast:trimClip': (_event, path, id, range, options) =>
      answer('trimClip', path, async (project) => ({ clip: await clips.trim(project, id, range, options) })),
    'podcast:clipVersion': (_event, path, clip, options) =>
      answer('clipVersion', path, (project) => clips.version(project, clip, options)),
  };
}
