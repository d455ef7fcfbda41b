/*
 * Finds where a recorded live stream shows something worth a clip by putting pictures of it to a
 * vision model. `score` cuts the recording into chunks, asks about one tiled picture of each and
 * ranks the chunks against one another. `centre` then takes moments picked elsewhere, asks about
 * single frames of the chunk around each one and moves a moment to its best frame when that one
 * stands out clearly enough. Both share `noted`, so the counts that `centre` reports are those of
 * the latest `score` on the same object.
 */
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { chunkSeconds, type Moment, overlap, type SeenChunk, windowAround } from '../moments/pickMoments.ts';
import { dullLabels, labelReasons } from '../moments/reasons.data.ts';
import { framesOf, tileOf } from './frames.ts';

/** A question about one picture. */
interface VisionQuestion {
  id: string;
  question: string;
  /** Undefined for a question about a number alone. */
  labels?: string[];
  image: { media_type: 'image/jpeg'; data: string };
}

/** `refused`: this account is not served. `limited`: too much was asked. Nothing: it failed. */
type VisionAnswer = { answers: Record<string, unknown>[] } | 'refused' | 'limited' | undefined;
/**
 * Failures are expected as values. A rejection is not caught here and goes on to whoever called
 * `score` or `centre`.
 */
export type AskAboutPictures = (questions: VisionQuestion[], signal: AbortSignal) => Promise<VisionAnswer>;

interface Recording {
  file: string;
  duration: Seconds;
}

export interface LookAtRecording {
  /** Nothing where the pictures could not be looked at. */
  score: (recording: Recording, signal: AbortSignal) => Promise<SeenChunk[] | undefined>;
  /** Moves moments to where the action peaks in their half minute, unless that is another one's place, or not free. */
  centre: (
    moments: Moment[],
    recording: Recording & { isFree: (moment: Moment) => boolean },
    signal: AbortSignal,
  ) => Promise<Moment[]>;
}

/**
 * Counts per call: `score` and `centre` each make their own slots.
 */
const atOnce = 3;
const frameCount = 10;
/** By how much the best frame must stand out from the others, of 10. */
const clearMargin = 2;
const labels = [...Object.keys(labelReasons), ...dullLabels, 'action'];

const tileQuestion =
  'These are four moments of half a minute of a live stream, in reading order. What do they show? Answer with a label, ' +
  'a score from 0 to 10 for how clearly they show it, and an interest from 0 to 10 for how much somebody who scrolls ' +
  'past would want to see what happens.';
const frameQuestion =
  'This is one frame of a live stream. Answer with a score from 0 to 10: how close it is to the height of what happens.';

const asImage = (picture: Buffer): VisionQuestion['image'] => ({
  media_type: 'image/jpeg',
  data: picture.toString('base64'),
});

interface ReadChunk {
  start: Seconds;
  label: string;
  score: number;
  interest: number;
}

export function createLook({ ask, folder }: { ask: AskAboutPictures; folder: string }): LookAtRecording {
  // Outlives a single call: `score` writes it, `centre` sends it along. It stays at zero when the
  // latest `score` gave nothing.
  let noted = { chunks: 0, failed: 0 };

  async function scoreChunk(
    file: string,
    start: Seconds,
    signal: AbortSignal,
  ): Promise<ReadChunk | 'stop' | undefined> {
    // The catch swallows an abort as well, so the signal is checked right after it; otherwise a
    // cancelled run would count as a chunk without a picture.
    const picture = await tileOf({ file, start, folder, signal }).catch(() => undefined);
    signal.throwIfAborted();
    if (!picture) return undefined;
    const answer = await ask([{ id: 'tile', question: tileQuestion, labels, image: asImage(picture) }], signal);
    // Kept apart from a plain failure: 'stop' ends the whole run, `undefined` costs this chunk
    // alone.
    if (answer === 'refused' || answer === 'limited') return 'stop';
    const { interest, label, score } = answer?.answers[0] ?? {};
    // `Number.isFinite` does not convert, so a score that comes as the text "7" makes the answer
    // unusable.
    const isWhole = typeof label === 'string' && Number.isFinite(score) && Number.isFinite(interest);
    return isWhole ? { start, label, score: Number(score), interest: Number(interest) } : undefined;
  }

  return {
    async score({ duration, file }, signal) {
      // The last chunk may be shorter: 130 seconds in chunks of 30 start at 0, 30, 60, 90 and 120.
      const starts = Array.from({ length: Math.ceil(duration / chunkSeconds) }, (_, at) => at * chunkSeconds);
      // Goes alone, before the others are queued: an account that is not served costs one
      // question, not several at once.
      const first = await scoreChunk(file, 0, signal);
      noted = { chunks: 0, failed: 0 };
      if (!first || first === 'stop') return undefined;
      const kept = [first];
      let isStopped = false;
      const inSlot = createSlots(atOnce);
      const others = starts.slice(1).map((start) =>
        inSlot(async () => {
          // Chunks still waiting for a slot are dropped after a refusal; those already under way
          // run to their end.
          if (isStopped || signal.aborted) return;
          const chunk = await scoreChunk(file, start, signal);
          if (chunk === 'stop') isStopped = true;
          else if (chunk) kept.push(chunk);
        }),
      );
      await Promise.all(others);
      signal.throwIfAborted();
      const failed = starts.length - kept.length;
      // Ranking needs enough chunks to compare. Of 5, two may fail; with three the result is given
      // up, since 3 is more than 2.5.
      if (isStopped || failed > starts.length / 2) return undefined;
      noted = { chunks: kept.length, failed };
      return valued(kept);
    },

    async centre(moments, { duration, file, isFree }, signal) {
      // The start of the chunk that holds the peak: 65 gives 60. `peaks` is keyed by it, so
      // moments that share a chunk share one search.
      const chunkOf = ({ peak }: Moment) => Math.floor(peak / chunkSeconds) * chunkSeconds;
      const inSlot = createSlots(atOnce);
      const peaks = new Map<Seconds, Seconds>();
      const finding = [...new Set(moments.map(chunkOf))].map((start) =>
        inSlot(async () => {
          if (signal.aborted) return;
          // Near the end less than a whole chunk is left, and the frames are spread over that
          // rest.
          const seconds = Math.min(chunkSeconds, duration - start);
          const peak = await findPeak({ ask, file, folder, start, seconds, signal });
          if (peak && peak.margin >= clearMargin) peaks.set(start, Math.min(peak.at, duration));
        }),
      );
      await Promise.all(finding);
      signal.throwIfAborted();
      // A copy that changes as the loop goes, so each move is checked against moments already
      // moved and against the old places of those still to come. Earlier moments therefore have
      // the first claim on a spot.
      const placed = [...moments];
      let recentred = 0;
      for (const [at, moment] of moments.entries()) {
        const peak = peaks.get(chunkOf(moment));
        if (peak === undefined) continue;
        const moved = { ...moment, peak, ...windowAround(peak, duration) };
        if (!isFree(moved) || placed.some((other, place) => place !== at && overlap(other, moved))) continue;
        placed[at] = moved;
        recentred += 1;
      }
      track('desktop_stream_clips_vision', { ...noted, candidates: moments.length, recentred });
      return placed;
    },
  };
}

interface PeakParts {
  ask: AskAboutPictures;
  file: string;
  folder: string;
  start: Seconds;
  seconds: Seconds;
  signal: AbortSignal;
}

async function findPeak({ ask, seconds, signal, start, ...from }: PeakParts) {
  // No frames, for whatever reason, means no peak, and the moment stays where it was.
  const pictures = await framesOf({ ...from, start, seconds, signal, count: frameCount }).catch(() => []);
  signal.throwIfAborted();
  if (!pictures.length) return undefined;
  const questions = pictures.map((picture, frame) => ({
    id: `s${frame}`,
    question: frameQuestion,
    image: asImage(picture),
  }));
  const answer = await ask(questions, signal);
  // The refusals are strings and a failure is undefined, so only real answers pass.
  return typeof answer === 'object' ? bestFrame(answer.answers, { start, seconds, count: frameCount }) : undefined;
}

/** `margin`: by how much the best frame stands above the one in the middle. */
export function bestFrame(
  answers: readonly Record<string, unknown>[],
  { count, seconds, start }: { start: Seconds; seconds: Seconds; count: number },
): { at: Seconds; margin: number } | undefined {
  const scored = answers.flatMap(({ id, score }) => {
    // An id of another form becomes NaN, and `NaN < count` is false, which drops that answer along
    // with frames out of range.
    const frame = Number(/^s(\d+)$/.exec(String(id))?.[1]);
    return typeof score === 'number' && Number.isFinite(score) && frame < count ? [{ frame, score }] : [];
  });
  // Among equal scores the earliest frame wins.
  const [best] = scored.toSorted((one, other) => other.score - one.score || one.frame - other.frame);
  if (!best) return undefined;
  const sorted = scored.map(({ score }) => score).toSorted((one, other) => one - other);
  // With an even count the two middle scores are averaged; with an odd one both indexes meet on
  // the same score.
  const median = (sorted[(sorted.length - 1) >> 1]! + sorted[sorted.length >> 1]!) / 2;
  return { at: start + best.frame * (seconds / count), margin: best.score - median };
}

/** How each stands among all: a quiet stream has its moments too. */
function valued(chunks: readonly ReadChunk[]): SeenChunk[] {
  // The two standings weigh the same in `value`, however widely the raw numbers of either are
  // spread. `score` itself is passed on raw.
  const score = standing(chunks.map((chunk) => chunk.score));
  const interest = standing(chunks.map((chunk) => chunk.interest));
  return chunks
    .map((chunk) => ({
      ...{ start: chunk.start, label: chunk.label, score: chunk.score },
      value: score(chunk.score) + interest(chunk.interest),
    }))
    .toSorted((one, other) => other.value - one.value || one.start - other.start);
}

/** In standard deviations from the mean. */
function standing(values: readonly number[]): (value: number) => number {
  // The list is never empty, as `score` gives up without its first chunk. Values 2 and 8 have mean
  // 5 and deviation 3, so they stand at -1 and 1. Where all are equal, each stands at 0 instead of
  // being divided by zero.
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const deviation = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length);
  return (value) => (deviation > 0 ? (value - mean) / deviation : 0);
}
