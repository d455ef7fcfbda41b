import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { FileHandle } from 'node:fs/promises';
import { type FootageClip, type FootagePixels, MARK_BYTES, footageBytes } from '../page/messages.ts';
import { decodePictures, framesOf } from './decodePictures.ts';

export interface FootageParts {
  clips: (FootageClip & FootagePixels)[];
  rate: FrameRate;
  fileOf: (clip: FootageClip) => string;
  factsOf: (clip: FootageClip) => Promise<MediaFacts>;
  /** The first frame that will be asked for. */
  from: number;
  /** What all pages read the pictures from. */
  shared: FileHandle;
  /** Frames that are decoded ahead of the newest one asked for. */
  ahead: number;
  signal: AbortSignal;
  waitsFor: (work: Promise<void>) => Promise<void>;
}

/** Decodes each clip once for all pages, into a file that they share. */
export function createFootage({ clips, rate, fileOf, factsOf, from, shared, ahead, signal, waitsFor }: FootageParts) {
  const size = Math.max(0, ...clips.map(footageBytes));
  const free: number[] = [];
  let places = 0;
  let horizon = from + ahead;
  let failure: unknown;
  const pictures = new Map<string, number>();
  /** Frames that one more than their page is to see. */
  const kept = new Set<number>();
  let waiting: (() => void)[] = [];
  const changed = () => {
    for (const wake of waiting.splice(0)) wake();
  };
  const until = async (isSo: () => boolean) => {
    while (!isSo() && !failure && !signal.aborted) await new Promise<void>((wake) => waiting.push(wake));
    signal.throwIfAborted();
    if (failure) throw failure;
  };

  async function decode(clip: FootageParts['clips'][number]) {
    const [first, end] = framesOf(clip, rate);
    let frame = Math.max(first, from);
    if (frame >= end) return;
    await until(() => frame < horizon);
    for await (const picture of decodePictures(clip, {
      from,
      file: fileOf(clip),
      facts: await factsOf(clip),
      rate,
      signal,
    })) {
      await until(() => frame < horizon);
      const place = free.pop() ?? places++;
      await shared.write(picture, 0, picture.length, MARK_BYTES + place * size);
      pictures.set(`${clip.index} ${frame}`, place);
      changed();
      frame += 1;
    }
  }

  signal.addEventListener('abort', changed, { once: true });
  for (const clip of clips) {
    waitsFor(decode(clip)).catch((reason: unknown) => {
      failure ??= reason;
      changed();
    });
  }

  const shownAt = (frame: number) =>
    clips.filter((clip) => {
      const [first, end] = framesOf(clip, rate);
      return frame >= first && frame < end;
    });

  async function placesOf(frame: number): Promise<{ index: number; at: number }[]> {
    const keys = shownAt(frame).map(({ index }) => ({ index, key: `${index} ${frame}` }));
    await until(() => keys.every(({ key }) => pictures.has(key)));
    return keys.map(({ index, key }) => ({ index, at: MARK_BYTES + pictures.get(key)! * size }));
  }

  return {
    /** Where the pictures of a frame lie, once they are there. */
    at(frame: number) {
      if (frame + ahead > horizon) {
        horizon = frame + ahead;
        changed();
      }
      return placesOf(frame);
    },
    /** The frame is captured, so its pictures may go. */
    done(frame: number) {
      if (kept.has(frame)) return;
      for (const { index } of shownAt(frame)) {
        const key = `${index} ${frame}`;
        free.push(pictures.get(key)!);
        pictures.delete(key);
      }
    },
    /** Keeps the pictures of a frame to the end, and answers where they lie when their turn has come. */
    keep(frame: number) {
      kept.add(frame);
      return placesOf(frame);
    },
  };
}

export type Footage = ReturnType<typeof createFootage>;
