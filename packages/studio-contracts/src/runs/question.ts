import type { ProjectPath, Seconds } from '../units.ts';

export interface QuestionOption {
  label: string;
  description: string;
  picture?: ProjectPath;
  recommended?: boolean;
  variant?: 'primary' | 'ghost';
}

export interface QuestionItem {
  /** Key of the item's answer. */
  id: string;
  /** Short title; may be empty. */
  header: string;
  question: string;
  options: QuestionOption[];
  /** More than one answer may be given. */
  multiple: boolean;
  /** The person's own words are an answer too. */
  other: boolean;
  /** Recorded as "Hidden". */
  secret: boolean;
  details?: string[];
  /** The place in the film that the question is about. */
  place?: Record<string, unknown>;
  asked?: string;
  upload?: boolean;
  avatar?: { seconds: Seconds };
  kitIds?: string[];
  makes?: Record<string, unknown>;
  note?: string;
  compact?: boolean;
  subtitle?: string;
  /** What would be done, by the program in which it happens. */
  stepGroups?: { app: string; steps: string[] }[];
  described?: boolean;
  addCredits?: boolean;
}

/** By item id: option labels, the person's own words, and uploaded files as "upload:" and their path. */
export type Answers = Record<string, string[]>;

export const UPLOAD_PREFIX = 'upload:';

/** A question as the main process holds it; pages see its id and items alone. */
export interface Ask {
  engine: 'claude' | 'codex' | 'app';
  requestId: string | number;
  items: QuestionItem[];
  toolUseId?: string;
  input?: Record<string, unknown>;
  /** Answers to some of the items are enough. */
  stacking?: boolean;
  /** Called once. */
  resolve(answer: Answers | 'stopped' | 'replaced'): void;
}
