import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { access } from 'node:fs/promises';

export interface VideoVerdict {
  /** Null: nothing speaks against it. */
  unusable: string | null;
  reason?: 'video-unreadable' | 'video-no-picture';
  /** Missing for a picture that is wider than tall. */
  frame?: 'portrait' | 'square';
}

const longestMs = 15_000;

/** A first look at a video that somebody has dropped, before anything is made of it. */
export async function droppedVideo(file: string): Promise<VideoVerdict> {
  if (await access(file).catch(() => true)) return { unusable: null };
  const limit = timeLimit(longestMs);
  try {
    const { width = 0, height = 0 } = (await probe(file, limit)).video ?? {};
    if (!width) return { unusable: 'This file has no picture in it.', reason: 'video-no-picture' };
    return { unusable: null, ...(height >= width && { frame: height > width ? 'portrait' : 'square' }) };
  } catch (failure) {
    if (limit.aborted) return { unusable: null };
    const didNotStart = failure instanceof MediaFailure && failure.reason === 'missing';
    if (didNotStart || !(failure instanceof MediaFailure || failure instanceof SyntaxError))
      throw markFailure(failure, { stage: 'validate', ...(didNotStart && { reason: 'spawn' }) });
    const unusable = "This video file can't be read. It may be damaged, or not finished copying.";
    return { unusable, reason: 'video-unreadable' };
  }
}
