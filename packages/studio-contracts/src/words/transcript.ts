import type { ProjectPath, Seconds, Span } from '../units.ts';

/** `start` and `end` are seconds of the recording. */
export interface TranscriptWord extends Span {
  id: string;
  text: string;
  speaker?: string;
  seat?: number;
}

export interface TranscriptRecord {
  version: 1;
  src: ProjectPath;
  /** Hash of the recording's content. */
  sha: string;
  engine: string;
  model: string;
  language?: string;
  detectedLanguage?: string;
  words: TranscriptWord[];
  generatedWordsHash?: string;
  createdAt: string;
  fillerPrompt?: unknown;
  speakerNote?: string;
}

/** A word as the script shows it. `start` and `end` are seconds of the film, `source` those of the recording. */
export interface ScriptWord extends TranscriptWord {
  src: ProjectPath;
  index: number;
  source: Span;
  cut: boolean;
  silenced: boolean;
  cutBy?: 'agent' | 'person';
  removedBy?: 'um' | 'restart' | 'filler' | 'muted' | 'production';
}

/** On each piece that a cut leaves. `a` and `b`: where the lost stretch really begins and ends. */
export interface CutRecord {
  from: Seconds;
  to: Seconds;
  a?: Seconds;
  b?: Seconds;
  c?: Record<string, unknown>[];
  w?: Record<string, unknown>[];
  m?: Record<string, unknown>[];
  by?: 'agent';
}

/** On the composition's root: one cut through all its takes and layers. */
export interface CutSummary {
  src: ProjectPath;
  from: Seconds;
  to: Seconds;
  takes: string[];
  gone: string[];
  layers: { id: string; was: Record<string, unknown>; now: Record<string, unknown> }[];
  /** By how much the film became shorter; null: unknown. */
  seconds: Seconds | null;
}
