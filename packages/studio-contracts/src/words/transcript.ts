import type { ProjectPath, Span } from '../units.ts';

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
  /** On the speakers, for the person. */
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
