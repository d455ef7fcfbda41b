/*
 * Cuts the background out of a video on this computer and estimates how long that will take. A
 * removal first makes sure of the model, then gives `cutOutVideo` two folders: the caller's for
 * this run, and a kept one that the same file and span lead to again. The kept folder is deleted
 * only after success, so a stopped or failed run leaves its pieces to the next. Finished runs feed
 * the speed record that the estimates read.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { PlayedSpan } from '@vantora/studio-contracts/bridge/areas/video.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { mkdir, readdir, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { cutOutVideo, onFrames } from './cutOutVideo.ts';
import type { PictureEngine } from './engine/pictureEngine.ts';
import type { PictureModels } from './pictureModels.ts';
import { createRemovalSpeed } from './removalSpeed.ts';
import type { RemovalWork } from './removals.ts';

const keptMs = 7 * 24 * 60 * 60_000;

interface HereParts {
  engine: Pick<PictureEngine, 'request'>;
  models: Pick<PictureModels, 'ensure' | 'missing'>;
  /** For what can be made anew at any time. */
  folder: string;
}

/** Backgrounds are removed on this computer. What was stopped goes on where it was, for a week. */
export function createLocalRemoval({ engine, folder, models }: HereParts) {
  const speed = createRemovalSpeed(join(folder, 'background-speed.json'));
  const pieces = join(folder, 'background-pieces');

  // Path, size, time of change and span all go into the name, so an edited file or another stretch
  // never meets pieces that do not fit it.
  async function keptFor(file: string, span: PlayedSpan): Promise<string> {
    const { mtimeMs, size } = await stat(file);
    const name = createHash('sha256')
      .update(JSON.stringify([file, size, mtimeMs, span]))
      .digest('hex')
      .slice(0, 32);
    const kept = join(pieces, name);
    await mkdir(kept, { recursive: true });
    // Renewed before the sweep below: making a folder that exists leaves its time alone, and one
    // older than a week would be deleted just as it is wanted.
    await utimes(kept, new Date(), new Date());
    for (const old of await unlessMissing(readdir(pieces), [])) {
      const facts = await unlessMissing(stat(join(pieces, old)));
      if (facts && Date.now() - facts.mtimeMs > keptMs)
        await rm(join(pieces, old), { recursive: true, force: true, maxRetries: 3 });
    }
    return kept;
  }

  return {
    /** How long it would take. Null: it cannot be done here. */
    async secondsFor(file: string, span: PlayedSpan): Promise<{ low: Seconds; high: Seconds } | null> {
      if (!(await models.missing())) return null;
      const { frames, size } = await framesOf(file, span);
      return speed.secondsFor(frames, size);
    },

    async remove({
      file,
      folder: room,
      onProgress,
      signal,
      span,
    }: Pick<RemovalWork, 'file' | 'folder' | 'onProgress' | 'signal' | 'span'>) {
      if (!(await models.ensure(['subject'], { signal }))) throw new Refusal('The download was stopped.');
      const { size } = await framesOf(file, span);
      const kept = await keptFor(file, span);
      let began: { at: number; done: number } | undefined;
      const made = await cutOutVideo({
        ...{ engine, file, span, folder: room, kept, signal },
        onProgress(stage, done, total) {
          const now = Date.now();
          // Work already done at the first report is not this run's: starting at 300 of 900, it
          // records 600 frames.
          began ??= { at: now, done };
          // Tracking fills the first nine tenths: half of it is 0.45, and half of what follows is
          // 0.95.
          if (stage === 'track') return onProgress((done / total) * 0.9);
          onProgress(0.9 + (done / total) * 0.1);
          if (done === total) void speed.record(total - began.done, size, now - began.at);
        },
      });
      await rm(kept, { recursive: true, force: true });
      return made;
    },
  };
}

async function framesOf(file: string, span: PlayedSpan) {
  const { seconds, video } = await probe(file);
  if (!video?.frameRate || seconds === null) throw new Refusal('This file holds no video that could be cut out.');
  const { den, num } = video.frameRate;
  // No span means the whole file, and a span is held within it: -1 to 12 in a file of 10 seconds
  // becomes 0 to 10.
  const wanted = { start: Math.max(0, span?.start ?? 0), end: Math.min(span?.end ?? seconds, seconds) };
  return { ...onFrames(wanted, num / den), size: video };
}
