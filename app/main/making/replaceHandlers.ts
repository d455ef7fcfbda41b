/*
 * Makes a new background and puts it behind a clip. `read` finds the filmed stretch and decides
 * where the person is cut out, and `priceOf` builds the price on that; the plan and the
 * replacement both go through these two, so they reckon alike. The replacement then makes
 * background and cut-out side by side under one consent, and places the cut-out before the
 * backdrop. `running` holds one controller for each clip at work, which keeps a second run out and
 * lets the cancel handler stop the first.
 */
import { judgeTask } from '@vantora/making/backgrounds/plate.ts';
import { backgroundPriceOf, makeBackground } from '@vantora/making/backgrounds/newBackground.ts';
import { createPace, secondsOfTakes } from '@vantora/making/backgrounds/pace.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import {
  clipAt,
  type ClipPlace,
  isCutOut,
  originalOf,
  placeBackdrop,
  placeClip,
  playsNoMore,
  readClip,
} from '@vantora/pictures/placeClip.ts';
import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Span } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject, mkdirInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { payingOf } from '../account/paying/payingService.ts';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { backgroundsOf } from './backgroundService.ts';
import { paidWishes } from './paidWishes.ts';

type ReplaceHandlers = Pick<
  Handlers<typeof mediaBridge>,
  'media:replaceBackgroundPlan' | 'media:replaceBackground' | 'media:cancelReplaceBackground'
>;

/** Longer, and the service cuts the person out, which costs little beside the rest. */
const patienceSeconds = 120;

export function buildReplaceHandlers(host: Host): ReplaceHandlers {
  const { open } = projectsOf(host);
  const { assertProjectWritable, writes } = studioOf(host);
  const { here, payer, removalCredits, removals, serviceAddress, whoPays } = backgroundsOf(host);
  const { fast } = agentsOf(host);
  const wishFor = paidWishes(host);
  const running = new Map<string, AbortController>();
  // Written as a JSON array, so that no character inside one part can be taken for the border to
  // the next.
  const keyOf = (project: Folder, clip: ProjectPath, vnaId: string) => JSON.stringify([project, clip, vnaId]);

  /** The clip as it was filmed, and how the person gets free of what is behind them. */
  async function read(project: Folder, clip: ProjectPath, place: ClipPlace) {
    const { span: played } = await readClip(project, place);
    const original = (await isCutOut(project, clip)) ? await originalOf(project, clip) : undefined;
    const isCut = await isCutOut(project, clip);
    // A clip that is cut out already leads back to the recording it came from, if one is found;
    // otherwise the clip itself is used.
    const file = await insideProject(project, original?.path ?? clip);
    const { seconds } = await probe(await insideProject(project, clip));
    const from = original?.from ?? 0;
    // Played times count from the start of the clip, which itself begins `from` seconds into the
    // original. With `from` at 12 and 3 to 8 played, the span is 15 to 20. Without a played span
    // and with a clip of 10 seconds, it is 12 to 22.
    const span: Span = { start: from + (played?.start ?? 0), end: from + (played?.end ?? seconds ?? 0) };
    // No estimate counts as endless, which is beyond the patience and leads to the service. A clip
    // that is already cut out skips the estimate, and the next line keeps it `here` whatever
    // `high` is.
    const { high } = (isCut ? undefined : await here.secondsFor(file, played)) ?? { high: Infinity };
    const way = isCut || high <= patienceSeconds ? ('here' as const) : ('service' as const);
    return { file, span, played, isCut, way };
  }
  type Clip = Awaited<ReturnType<typeof read>>;

  async function priceOf(
    project: Folder,
    asset: ProjectPath,
    clip: Clip,
    kind: 'video' | 'image',
    signal: AbortSignal,
  ) {
    const { credits, most } = await backgroundPriceOf({ ...clip, wish: { kind } }, signal);
    // The cut-out costs extra only when the service makes it. With 40 credits, at most 60, and 5
    // for the cut-out, the result is 45 and at most 65.
    const front = clip.isCut || clip.way === 'here' ? 0 : await removalCredits(project, asset, clip.played);
    return { credits: credits + front, most: most + front };
  }

  return {
    async 'media:replaceBackgroundPlan'({ signal }, folder, asset, target, kind) {
      const project = await open.check(folder);
      const clip = await read(project, asset, clipAt(target));
      const price = await priceOf(project, asset, clip, kind, signal);
      const who = await whoPays(kind === 'image' ? 'image' : 'video');
      // Nothing is made before it is known that the person can be cut out, too.
      const front = clip.isCut || clip.way === 'here' ? undefined : await whoPays('background');
      const lacks = front && 'need' in front ? front : undefined;
      // Order matters: `lacks` comes last, so what is missing for the cut-out wins over what `who`
      // says about the background.
      return { ...price, seconds: secondsOfTakes(clip.span, kind), ...who, ...lacks };
    },

    async 'media:replaceBackground'({ sender, signal: page }, folder, asset, target, wish) {
      const project = await open.check(folder);
      assertProjectWritable(project);
      const place = clipAt(target);
      // The cancel handler builds its key from the same three parts, so it has to be given the
      // same `vnaId` to find this run.
      const key = keyOf(project, asset, target.vnaId!);
      if (running.has(key)) throw new Refusal('This clip is getting a new background already.');
      const stop = new AbortController();
      // Nothing is awaited between the check and this entry, so two calls for one clip cannot both
      // get past it.
      running.set(key, stop);
      const signal = AbortSignal.any([stop.signal, page]);
      // A random name gives each run a folder of its own, which the `finally` below can remove
      // without touching another run's files.
      const room = `${sideFolder}/incoming/${randomUUID()}`;
      const rest = host.shell.desktop.keepAwake('Making a background');
      // Declared out here because `read` can fail before there is a pace, and the `finally` has to
      // cope with that.
      let pace: ReturnType<typeof createPace> | undefined;
      const agent = fast.start(judgeTask);
      try {
        const clip = await read(project, asset, place);
        pace = createPace(secondsOfTakes(clip.span, wish.kind), (percent) =>
          host.emit('media:replaceBackgroundProgress', {
            ...{ projectPath: project, relPath: asset, vnaId: target.vnaId ?? null, percent },
          }),
        );
        const { heard } = pace;
        const work = {
          ...{ file: clip.file, span: clip.span, wish, signal },
          folder: await mkdirInside(project, room),
          onProgress: heard,
        };
        const make = async () => {
          // What is cut out is fetched for nothing when the background fails, and the other way round.
          const [background, front] = await Promise.all([
            makeBackground(project, work, { payer, serviceAddress, agent }),
            clip.isCut
              ? undefined
              : removals.remove({
                  ...{ project, asset, span: clip.played, way: clip.way, signal, onProgress: () => undefined },
                }),
          ]).catch((failure: unknown) => {
            // Stops the half that is still at work. `failure` was settled before this abort, so it
            // stays the error of the half that failed first.
            stop.abort();
            throw failure;
          });
          return { background, front };
        };
        const price = await priceOf(project, asset, clip, wish.kind, signal);
        // The price is reckoned again from the clip as it is now. If the person agreed to at most
        // 60, a new ceiling of 65 is refused, while 55 goes on at the new price.
        if (price.most > wish.most) throw new Refusal('The clip has changed, and with it the price. Look at it again.');
        const asked = { ...wishFor(project, sender, 'make a new background with Zentrik'), ...price };
        const { background, front } = await payingOf(host).consent.with(asked, make);
        try {
          assertProjectWritable(project);
          // A clip that has changed gets neither the cut-out nor the backdrop, so no half of the
          // pair ends up in the film.
          if (!(await playsNoMore(project, place, clip.played)))
            throw new Refusal(
              'The clip was changed meanwhile. Ask for the same background once more: it is not paid twice.',
            );
          // Both placements carry this one id, which marks them as belonging together.
          const together = `new-background:${randomUUID()}`;
          // No `front` means that the clip was cut out before, and just the backdrop is added.
          if (front)
            await placeClip(writes, project, {
              ...{ asset, place, file: front.file, covers: front.covers, together },
              ...{ edit: 'background-removed', label: 'Put a new background behind a clip' },
            });
          const { files, vnaId } = await placeBackdrop(writes, project, {
            ...{ place, together, file: background.file, kind: wish.kind, words: wish.prompt.trim() },
            seconds: clip.span.end - clip.span.start,
          });
          // Stands after both placements on purpose: a failure up to here skips it, and the
          // refusal above tells the person that the same background can be asked for again.
          await background.forget();
          pace.done();
          const { refusal } = background;
          // A refusal that comes along with a finished background does not undo it; the page gets
          // it as a doubt beside the path.
          return { path: files[0]!, vnaId: vnaId!, ...(refusal !== undefined && { doubt: refusal }) };
        } finally {
          front?.release();
        }
      } catch (failure) {
        // `stop` is also aborted when one half fails, so an aborted signal alone does not prove a
        // cancel. The failure has to be the abort's own reason; otherwise the real error goes on
        // to the caller.
        if (page.aborted || (stop.signal.aborted && failure === stop.signal.reason))
          throw new Refusal('The new background was cancelled.');
        throw failure;
      } finally {
        pace?.stop();
        rest();
        // Frees the clip for a new attempt after success, failure or cancel. Without it the clip
        // would be refused until the app starts again.
        running.delete(key);
        void agent.close();
        await removeInside(project, room);
      }
    },

    async 'media:cancelReplaceBackground'(_event, folder, clip, vnaId) {
      running.get(keyOf(await open.check(folder), clip, vnaId))?.abort();
    },
  };
}
