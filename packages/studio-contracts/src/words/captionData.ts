/** What a caption look gets to draw: lines of timed words. */
import type { Seconds, Span } from '../units.ts';

/** Seconds of the layer that shows them. */
export interface CaptionWord extends Span {
  text: string;
}

/** A line: what is read at once. */
export interface CaptionSegment extends CaptionWord {
  words: CaptionWord[];
}

export interface CaptionData {
  version: 1;
  displayMode: 'full';
  language?: string;
  resolution: { width: number; height: number };
  /** In place of the look's own. */
  colors?: { text?: string; highlight?: string };
  segments: CaptionSegment[];
}

/** What the pages of caption looks are written for, and say so. The data has a version of its own. */
export const CONTRACT_VERSION = 3;

export interface CaptionLimits {
  maxSegments: number;
  maxWordsPerSegment: number;
  maxCharsPerWord: number;
  maxCharsPerSegment: number;
  maxTotalDurationS: Seconds;
  maxTotalWords: number;
}

/** For looks that name no limits of their own. */
export const DEFAULT_INPUT_LIMITS: Readonly<CaptionLimits> = Object.freeze({
  maxSegments: 2400,
  maxWordsPerSegment: 25,
  maxCharsPerWord: 30,
  maxCharsPerSegment: 350,
  maxTotalDurationS: 3600,
  maxTotalWords: 15_000,
});

const COLOR = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;

/** The last end of a word. */
export function deriveDurationS(segments: readonly { words?: readonly { end?: unknown }[] }[] = []): Seconds {
  let last = 0;
  for (const { words = [] } of segments)
    for (const { end } of words) {
      const second = typeof end === 'string' && end.trim() === '' ? Number.NaN : Number(end ?? Number.NaN);
      if (Number.isFinite(second)) last = Math.max(last, second);
    }
  return last;
}

/** What is wrong with the data, by the name of the limit that it breaks; empty where a look can draw it. */
export function validateCaptionData(data: CaptionData, limits: CaptionLimits = DEFAULT_INPUT_LIMITS): string[] {
  const { segments, colors = {} } = data;
  const words = segments.flatMap((segment) => segment.words);
  const isSpan = ({ start, end }: Span) => Number.isFinite(start) && Number.isFinite(end) && start >= 0 && end >= start;
  const broken = {
    maxSegments: segments.length > limits.maxSegments,
    maxWordsPerSegment: segments.some((segment) => segment.words.length > limits.maxWordsPerSegment),
    maxCharsPerWord: words.some(({ text }) => text.length > limits.maxCharsPerWord),
    maxCharsPerSegment: segments.some(({ text }) => text.length > limits.maxCharsPerSegment),
    maxTotalDurationS: deriveDurationS(segments) > limits.maxTotalDurationS,
    maxTotalWords: words.length > limits.maxTotalWords,
    times: ![...segments, ...words].every(isSpan),
    colors: Object.values(colors).some((color) => !COLOR.test(color)),
  };
  return Object.entries(broken).flatMap(([name, isBroken]) => (isBroken ? [name] : []));
}
