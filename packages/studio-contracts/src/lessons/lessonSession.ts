import type { Folder } from '../units.ts';

/** From a mood, from the words for things, or from a plan with times. */
export const lessonRungs = ['vibe', 'vocabulary', 'storyboard'] as const;
export type LessonRung = (typeof lessonRungs)[number];

/** Where the person stands in the lesson of a project. */
export interface LessonSession {
  step: number;
  /** The furthest step so far; never below `step`. */
  maxStep: number;
  /** The pick for each question, from 0. */
  quiz: Record<string, number>;
  /** The way of asking that was chosen. */
  rung: LessonRung | null;
  /** An agent has built the piece for the present layer. */
  built: boolean;
  /** The project that the lesson's shot was added to, and what it is used as there. */
  added: { path: Folder; part: string } | null;
  layer: number;
  recapFirst?: true;
}

export interface LessonCheckResult {
  id: string;
  why: string;
  fix?: string;
  /** "unverified": the check could not tell. */
  state: 'pass' | 'fail' | 'unverified';
  detail: string;
}

/** What pages tell of a lesson under way, for the reports on usage. */
export const lessonEvents = [
  'start_over',
  'notes_opened',
  'item_attempt',
  'hint_shown',
  'skip_ahead',
  'try_it',
  'layer',
  'award',
] as const;
