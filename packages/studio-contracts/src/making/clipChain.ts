import type { ProjectPath, Seconds } from '../units.ts';
import { defaultVideoModel, type VideoModelId, videoModels } from './videoModels.data.ts';

/** One stretch of a long clip. */
export interface ClipSegment {
  /** What happens in it, and only there. */
  prompt: string;
  duration: Seconds;
  /** A recording whose words are spoken in it. */
  audio?: ProjectPath | undefined;
}

interface LongWish {
  model?: VideoModelId | undefined;
  prompt?: string | undefined;
  duration?: Seconds | undefined;
  references?: readonly ProjectPath[] | undefined;
  prompt_enhancement?: string | undefined;
  segments?: readonly ClipSegment[] | undefined;
  continue_from?: ProjectPath | undefined;
}

/** `seconds`: what the joined clip is cut to, without the one that it continues. */
export type ClipPlan = { pieces: ClipSegment[]; seconds: Seconds } | { answer: string };

/** A piece begins with a frame from so long before the end of the one before it. */
export const overlapSeconds = 1.2;
/** Silent pieces get so much more than was asked, so that the overlap takes nothing from them. */
const overlapRoom = 2;
export const longestPiece = 15;
export const longestClip = 60;
export const mostSegments = 12;
const shortestPiece = 5;
const longestSilent = longestPiece - overlapRoom;
const tessel = 'zentrik-tessel-1';

/** The longest that the model makes at once. */
export const longestTake = ({ model = defaultVideoModel, prompt_enhancement: how, references = [] }: LongWish) =>
  model === tessel && (references.length > 0 || how === 'disabled') ? longestPiece : videoModels[model].max;

/** It is made in pieces, each of which goes on where the one before ends. */
export const isChained = (wish: LongWish): boolean =>
  (wish.model ?? defaultVideoModel) === tessel &&
  Boolean(wish.segments ?? wish.continue_from ?? (wish.duration ?? 5) > longestTake(wish));

/** How a request becomes pieces, or why it cannot: then nothing is paid, and the answer says what to ask for instead. */
export function planClip(wish: LongWish): ClipPlan {
  const { continue_from: continued, duration, prompt, references = [], segments } = wish;
  if (duration !== undefined && !(Number.isInteger(duration) && duration >= shortestPiece && duration <= longestClip))
    return { answer: 'Tessel 1 requires 5 to 60 whole seconds.' };
  if (segments) return planSegments(segments, references.length, duration);
  if (!prompt) return { answer: 'Give a prompt, or segments.' };
  const seconds = duration ?? 5;
  if (seconds <= (continued === undefined ? longestTake(wish) : longestPiece))
    return { pieces: [{ prompt, duration: seconds }], seconds };
  const split = splitClip(seconds)!;
  return {
    answer: [
      `A ${seconds} s clip is made as ${split.length} pieces joined into one unbroken take, each starting from the last frame of the one before; nothing was paid for. One prompt sent to every piece would start the story again at each seam, so plan it across them and call again at once with duration ${seconds} and segments, in order, one per piece: ${split.map((length, at) => `${at + 1}: ${length} s`).join(', ')}. Each segment's prompt says only what happens in its stretch, carrying on from exactly where the one before ends (same subject, place and camera, already moving), so nothing repeats and together they tell the whole story.`,
      ...(hasSpokenLine(prompt)
        ? ['Give each spoken line a segment of its own, sized at about 3 words a second plus 1 s.']
        : []),
    ].join(' '),
  };
}

function planSegments(segments: readonly ClipSegment[], references: number, duration: Seconds | undefined): ClipPlan {
  const lengths = segments.map((segment) => segment.duration);
  const speaks = segments.some(({ audio }) => audio !== undefined);
  const isTooLong = ({ audio, duration: length }: ClipSegment, at: number) =>
    length > (audio === undefined && at < segments.length - 1 ? longestSilent : longestPiece);
  if (speaks && references === 0)
    return { answer: "A segment with audio needs the speaking person's photo in references; nothing was paid for." };
  if (
    segments.length === 0 ||
    segments.length > mostSegments ||
    lengths.some((length) => !Number.isInteger(length) || length < shortestPiece) ||
    segments.some(isTooLong)
  )
    return {
      answer: `Give 1 to ${mostSegments} segments of ${shortestPiece} to ${longestPiece} whole seconds; a silent one that is not the last takes at most ${longestSilent}. Nothing was paid for.`,
    };
  if (duration !== undefined && !speaks) {
    const split = splitClip(duration, segments.length) ?? splitClip(duration)!;
    if (split.join() !== lengths.join())
      return {
        answer: `Those segments don't make ${duration} s; nothing was paid for. Call again with duration ${duration} and ${split.length} segments of ${split.map((length) => `${length} s`).join(', ')}, in order, re-cutting the story to fit, so the cut at the end never takes the last beat.`,
      };
  }
  const pieces = segments.map((segment, at) => ({
    ...segment,
    duration:
      segment.audio !== undefined || at === segments.length - 1
        ? segment.duration
        : Math.min(longestPiece, segment.duration + overlapRoom),
  }));
  const estimate = pieces.reduce((sum, piece) => sum + piece.duration, 0) - overlapSeconds * (pieces.length - 1);
  if (estimate > longestClip + overlapSeconds)
    return { answer: `The segments make about ${Math.round(estimate)} s; one clip is at most ${longestClip} s.` };
  return { pieces, seconds: Math.min(estimate, longestClip, speaks ? Infinity : (duration ?? Infinity)) };
}

/** As even as whole seconds allow. Nothing where so many pieces do not make it; without a count, as few as do. */
function splitClip(total: Seconds, count?: number): Seconds[] | undefined {
  for (let pieces = count ?? 1; pieces <= (count ?? mostSegments); pieces++) {
    const sum = Math.ceil(total - (overlapRoom - overlapSeconds) * (pieces - 1) - 1e-6);
    const [least, more] = [Math.floor(sum / pieces), sum % pieces];
    if (least >= shortestPiece && least + (more ? 1 : 0) <= (pieces === 1 ? longestPiece : longestSilent))
      return Array.from({ length: pieces }, (_, at) => least + (at < more ? 1 : 0));
  }
  return undefined;
}

const hasSpokenLine = (prompt: string) => /["“«][^"”»]{2,}["”»]|\b(?:says?|saying|speaks?|asks|answers):/i.test(prompt);
