import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { LessonCheckResult } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Epoch, Folder, Size } from '@vantora/studio-contracts/units.ts';
import type { Film } from './film.ts';

/** What a check may look at. What takes time to find out is found out once for all checks of a run, when one first asks. */
export interface CheckContext {
  project: Folder;
  film: Film;
  /** As the lesson began; nothing where it began with an empty film. */
  starter?: Film;
  /** What the brief asks for. */
  size: Size;
  startedAt: Epoch;
  /** Nothing where none can be made of the film as it is now. */
  video: () => Promise<WatchedVideo | undefined>;
  /** The person's own requests since the lesson began; nothing where they cannot be read. */
  asks: () => Promise<Ask[] | undefined>;
  /** The project's history; nothing where none can be kept. */
  steps: () => Promise<readonly HistoryStep[] | undefined>;
  exportedAt: () => Promise<Epoch | undefined>;
}

export interface WatchedVideo {
  facts: Pick<MediaFacts, 'seconds' | 'video'>;
  /** Stretches in which the picture is black, and in which nothing moves. */
  black: Stretch[];
  still: Stretch[];
}

export interface Stretch {
  start: number;
  end: number;
}

export interface Ask {
  text: string;
  /** The kinds of things that were pointed at. */
  targets: string[];
}

export type Verdict = Pick<LessonCheckResult, 'state' | 'detail'>;
export type Parameters = Record<string, unknown>;
export type Check = (context: CheckContext, parameters: Parameters) => Verdict | Promise<Verdict>;

export const verdict = (holds: boolean, detail: string): Verdict => ({ state: holds ? 'pass' : 'fail', detail });
export const unverified = (detail: string): Verdict => ({ state: 'unverified', detail });

export const numberIn = (parameters: Parameters, name: string, usual = NaN): number => {
  const value = parameters[name];
  return typeof value === 'number' ? value : usual;
};
export const textIn = (parameters: Parameters, name: string, usual = ''): string => {
  const value = parameters[name];
  return typeof value === 'string' ? value : usual;
};
export const textsIn = (parameters: Parameters, name: string): string[] => {
  const value = parameters[name];
  return Array.isArray(value) ? value.map(String) : [];
};

/** Numbers that were worked out differ in their last digits. */
export const slack = 1e-9;
/** As a sentence has it: two decimals at most. */
export const plainNumber = (value: number): string => String(Number(value.toFixed(2)));
export const secondsText = (value: number): string => `${plainNumber(value)}s`;
