/*
 * Cuts the background out of a clip, here or by the paid service, and puts the result in the
 * clip's place. The plan handler tells beforehand how long it takes here and what the service
 * costs; the removal handler does the work, reports progress and writes to the project. It shares
 * `running` with the cancel handler, which finds the runs of a clip there and aborts them. Writing
 * needs a writable project both at the start and after the work, since much can change in between.
 */
import { clipAt, isCutOut, placeClip, playsNoMore, readClip } from '@vantora/pictures/placeClip.ts';
import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { backgroundsOf } from './backgroundService.ts';
import { paidWishes } from './paidWishes.ts';

type RemovalHandlers = Pick<
  Handlers<typeof mediaBridge>,
  'media:removeBackgroundPlan' | 'media:removeBackground' | 'media:cancelRemoveBackground'
>;

export function buildRemovalHandlers(host: Host): RemovalHandlers {
  const { open } = projectsOf(host);
  const { assertProjectWritable, writes } = studioOf(host);
  const { here, removalCredits, removals, whoPays } = backgroundsOf(host);
  const wishFor = paidWishes(host);
  const running = new Map<string, Set<AbortController>>();
  // Joined without a separator, `/a` with `bc` and `/ab` with `c` would both give `/abc`. The line
  // break keeps them apart.
  const keyOf = (project: Folder, clip: ProjectPath) => `${project}\n${clip}`;

  return {
    async 'media:removeBackgroundPlan'(_event, folder, clip, target) {
      const project = await open.check(folder);
      const span = target ? (await readClip(project, clipAt(target))).span : null;
      const file = await insideProject(project, clip);
      const [cutOut, local, paid] = await Promise.all([
        isCutOut(project, clip),
        here.secondsFor(file, span),
        whoPays('background'),
      ]);
      const credits = paid && (await removalCredits(project, clip, span));
      // Without a payer `cloud` is false and nothing more is added. A `need` in `paid` makes
      // `cloud` false too, and reaches the page through the spread.
      return { local, cutOut, cloud: paid !== undefined && !('need' in paid), ...paid, ...(credits && { credits }) };
    },

    async 'media:removeBackground'({ sender, signal }, folder, clip, target, { cloud }) {
      const project = await open.check(folder);
      assertProjectWritable(project);
      const place = target ? clipAt(target) : undefined;
      const span = place ? (await readClip(project, place)).span : null;
      const stop = new AbortController();
      const key = keyOf(project, clip);
      // A set, because the same clip can have several runs at once; each run later takes out just
      // its own controller.
      running.set(key, (running.get(key) ?? new Set()).add(stop));
      const began = Date.now();
      const remove = async () =>
        removals.remove({
          ...{ project, asset: clip, span, way: cloud ? 'service' : 'here' },
          signal: AbortSignal.any([stop.signal, signal]),
          onProgress(share) {
            // Time so far divided by the share done is the whole time: 30 seconds at 0.25 make
            // 120, and 0.75 of that leaves 90.
            const secondsLeft = ((Date.now() - began) / 1000 / share) * (1 - share);
            // Rounded down, so that 100 is not shown before the share reaches 1.
            emit({ percent: Math.floor(share * 100), ...(!cloud && { secondsLeft }) });
          },
        });
      const emit = (how: { percent: number; secondsLeft?: number }) =>
        host.emit('media:removeBackgroundProgress', { projectPath: project, relPath: clip, ...how });
      try {
        const removed = cloud
          ? await payingOf(host).consent.with(
              {
                ...wishFor(project, sender, 'remove a background with Zentrik'),
                credits: await removalCredits(project, clip, span),
              },
              remove,
            )
          : await remove();
        try {
          assertProjectWritable(project);
          const made = { asset: clip, file: removed.file, covers: removed.covers };
          const edit = { edit: 'background-removed', label: 'Removed the background' } as const;
          // If the clip no longer matches the span that was cut out, the result goes in without a
          // place. The finished work is kept among the media, and the refusal then tells the
          // person so.
          if (place && !(await playsNoMore(project, place, span))) {
            await placeClip(writes, project, { ...made, ...edit, place: undefined });
            throw new Refusal(
              'The clip was changed meanwhile and stays as it is. It is with your media, without its background.',
            );
          }
          const { files, vnaId } = await placeClip(writes, project, { ...made, ...edit, place });
          return { path: files[0]!, ...(vnaId !== undefined && { vnaId }) };
        } finally {
          // Comes after the placing, which still needs `removed.file`.
          removed.release();
        }
      } catch (failure) {
        // `stop` is aborted by the cancel handler alone, so this tells a cancel from other
        // failures. An abort of the call's own signal is passed on as it came.
        if (stop.signal.aborted) throw new Refusal('The cut out was cancelled.');
        throw failure;
      } finally {
        running.get(key)?.delete(stop);
      }
    },

    async 'media:cancelRemoveBackground'(_event, folder, clip) {
      for (const stop of running.get(keyOf(await open.check(folder), clip)) ?? []) stop.abort();
    },
  };
}
