/*
 * Runs the named work with the arguments given and posts its answer, or its failure as text, under
 * the question's id.
 */
import { analyzeBeats } from '@vantora/core/sound/beats.ts';
import { applyLeveller, makeRoomForVoice } from '@vantora/core/sound/writeCarve.ts';

/** What takes too long for the page's own thread. */
const works = { analyzeBeats, applyLeveller, makeRoomForVoice };
export type SoundWorks = typeof works;

export interface SoundQuestion {
  id: number;
  work: keyof SoundWorks;
  given: unknown[];
}

addEventListener('message', ({ data: { id, work, given } }: MessageEvent<SoundQuestion>) => {
  try {
    // Posting stands inside the try, so an answer that cannot be cloned is reported as a failure
    // too.
    postMessage({ id, answer: (works[work] as (...all: unknown[]) => unknown)(...given) });
  } catch (failure) {
    postMessage({ id, failure: String(failure) });
  }
});
