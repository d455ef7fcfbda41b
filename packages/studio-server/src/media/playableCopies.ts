import { FFMPEG_SILENCE_MS } from '@vantora/core/limits.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { mkdirInside, replaceUnder, writeInside } from '@vantora/system/files/insideProject.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { basename, extname, join } from 'node:path';
import { readFacts } from '../files/projectFiles.ts';
import { copyBox } from './copyBox.ts';
import { copiesFolder, copyPathOf, sweepCopies, unfinishedWork, useCopy } from './copyCache.ts';
import { encodeCopy, type CopyVariant } from './encodeCopy.ts';
import { createSharedWork } from './sharedWork.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { readVideoPicture } from './videoPicture.ts';

const atOnce = 2;
const mostJobs = 32;
const failureHoldsMs = 60_000;
const stalled = `ffmpeg made no progress for ${FFMPEG_SILENCE_MS / 1000}s and was ended; finished pieces are kept for the next attempt`;

/** So many copies are being made that nobody who can do without gets another one just now. */
export class ProxyCapacityError extends Error {
  override name = 'ProxyCapacityError';
  constructor() {
    super('Too many videos are being prepared. Try again in a moment.');
  }
}

export interface CopyOptions {
  box?: Size;
  /** Tries once more though it has failed a moment ago. */
  again?: boolean;
  /** Nothing can be shown without it: it passes the others, and is never refused. */
  priority?: boolean;
}

export interface CopyProgress {
  doneSeconds: Seconds;
  totalSeconds: Seconds;
}

export interface PlayableCopiesParts {
  factsOf: (project: Folder, path: ProjectPath) => Promise<MediaFacts | null>;
  onError: (failure: unknown) => void;
}

interface Wish {
  project: Folder;
  path: ProjectPath;
  variant: CopyVariant;
  box: Size;
  copy: ProjectPath;
}

/** What a report needs to find a film like it; nothing of its name but the ending. */
async function describeSource({ project, path }: Wish, { video, audio, audioStreams, seconds }: MediaFacts) {
  const size = (await readFacts(project, path))?.size;
  const streams = [video?.codec, ...audioStreams.map(({ codec }) => codec)].join('+');
  const parts = ['video', video?.codec, video?.pixelFormat, video?.colour.transfer, audio ? 'with audio' : 'no audio'];
  const amounts = [
    seconds && `${Math.round(seconds)}s`,
    size === undefined ? 'missing' : `${Math.round(size / 1e6)} MB`,
  ];
  return [...parts, `streams ${streams}`, ...amounts, extname(path)].filter(Boolean).join(', ');
}

/** Copies of films that the browser cannot show, and single pictures of them, kept beside the project and made once. */
export function createPlayableCopies({ factsOf, onError }: PlayableCopiesParts) {
  const [copies, stills] = [createSharedWork<ProjectPath>(), createSharedWork<ProjectPath>()];
  const [inSlot, inStillSlot] = [createSlots(atOnce), createSlots(atOnce)];
  const failed = new Map<string, { failure: unknown; at: number }>();
  /** By the copy's place, while it is being made. */
  const jobs = new Map<string, CopyProgress & { priority: boolean }>();
  const quit = new AbortController();

  async function filmOf(project: Folder, path: ProjectPath) {
    const media = await factsOf(project, path);
    if (!media?.video) throw new Error(`${path} holds no film.`);
    return { ...media, video: media.video };
  }

  async function make(wish: Wish, job: CopyProgress & { priority: boolean }, signal: AbortSignal) {
    const { project, path, variant, box, copy } = wish;
    const media = await filmOf(project, path);
    const place = join(project, copy);
    job.totalSeconds = media.video.seconds ?? media.seconds ?? 0;
    const onProgress = (seconds: Seconds) => (job.doneSeconds = Math.min(seconds, job.totalSeconds));
    const request = { file: join(project, path), media, variant, box, pieces: `${place}.pieces`, signal, onProgress };
    const encode = async () => {
      if (await readFacts(project, copy)) return; // another copy of the app has made it
      await replaceUnder(project, copy, (temporary) =>
        encodeCopy({ ...request, background: !job.priority }, temporary),
      );
    };
    await mkdirInside(project, copiesFolder);
    await withLockFile(`${place}.lock`, encode, {
      signal,
      // Another copy of the app may be at the same film. Its FFmpeg may stand still for as long as ours.
      limitMs: FFMPEG_SILENCE_MS,
      progress: () => unfinishedWork(project),
    }).catch(async (cause: Error) => {
      signal.throwIfAborted();
      const hasStalled = cause instanceof MediaFailure && cause.reason === 'silent';
      const named = [project, path, basename(path)];
      const words = hasStalled ? stalled : named.reduce((text, one) => text.replaceAll(one, '<path>'), cause.message);
      throw new Error(`${words} (${await describeSource(wish, media)})`, { cause });
    });
    await sweepCopies(project, copy).catch(onError);
    return copy;
  }

  /** A project that makes no new copies would else keep its old ones for ever. */
  async function use(project: Folder, copy: ProjectPath): Promise<boolean> {
    const isThere = await useCopy(project, copy);
    if (isThere) sweepCopies(project, copy).catch(onError);
    return isThere;
  }

  async function wishFor(project: Folder, path: ProjectPath, variant: CopyVariant, box = copyBox(undefined)) {
    const copy = await copyPathOf(project, path, [variant, box], variant === 'vp8' ? 'webm' : 'mp4');
    return { wish: { project, path, variant, box, copy }, isThere: await use(project, copy) };
  }

  /** Refuses at once, not by its promise. */
  function joinJob(wish: Wish, signal: AbortSignal, { again = false, priority = false }: CopyOptions) {
    signal.throwIfAborted();
    const place = join(wish.project, wish.copy);
    const before = failed.get(place);
    if (before && !again && Date.now() - before.at < failureHoldsMs) throw before.failure;
    failed.delete(place);
    if (!copies.has(place)) {
      if (!priority && copies.size() >= mostJobs) throw new ProxyCapacityError();
      jobs.set(place, { doneSeconds: 0, totalSeconds: 0, priority });
    }
    const job = jobs.get(place)!;
    job.priority ||= priority;
    const done = copies.join(place, signal, (stop) =>
      inSlot(() => make(wish, job, stop), { signal: stop, isUrgent: () => job.priority }).catch((failure: unknown) => {
        if (!stop.aborted) failed.set(place, { failure, at: Date.now() });
        throw failure;
      }),
    );
    return { job, done: done.finally(() => copies.has(place) || jobs.delete(place)) };
  }

  /** The copy, or how far it is. It goes on when whoever asked is gone. */
  async function begin(project: Folder, path: ProjectPath, variant: CopyVariant, options: CopyOptions = {}) {
    const { wish, isThere } = await wishFor(project, path, variant, options.box);
    if (isThere) return wish.copy;
    const isNew = !copies.has(join(project, wish.copy));
    const { job, done } = joinJob(wish, quit.signal, options);
    done.catch(async (failure: unknown) => {
      // A clip whose import was undone meanwhile is no fault.
      if (isNew && !quit.signal.aborted && (await readFacts(project, path).catch(() => undefined))) onError(failure);
    });
    return { doneSeconds: job.doneSeconds, totalSeconds: job.totalSeconds };
  }

  return {
    begin,
    async copyOf(project: Folder, path: ProjectPath, variant: CopyVariant, signal: AbortSignal, options?: CopyOptions) {
      const { wish, isThere } = await wishFor(project, path, variant, options?.box);
      return isThere ? wish.copy : joinJob(wish, signal, options ?? {}).done;
    },
    /** Before anybody asks. What fails here fails again for whoever does. */
    prepare: (project: Folder, path: ProjectPath, variant: CopyVariant) =>
      void begin(project, path, variant).catch(() => undefined),

    async stillOf(project: Folder, path: ProjectPath, seconds: Seconds, box: Size, signal: AbortSignal) {
      const at = Math.max(0, Math.round(seconds * 10) / 10);
      const still = await copyPathOf(project, path, [`still@${at}`, box], 'jpg');
      if (await use(project, still)) return still;
      const draw = async (stop: AbortSignal) => {
        const { video, seconds: length } = await filmOf(project, path);
        if (at > (video.seconds ?? length ?? Infinity)) throw new Error(`The video ends before ${at} s.`);
        const how = { type: 'jpeg', within: box, signal: stop } as const;
        await writeInside(project, still, await readVideoPicture(join(project, path), video, at, how));
        await sweepCopies(project, still).catch(onError);
        return still;
      };
      return stills.join(join(project, still), signal, (stop) => inStillSlot(() => draw(stop), { signal: stop }));
    },
    end: () => quit.abort(),
  };
}

export type PlayableCopies = ReturnType<typeof createPlayableCopies>;
