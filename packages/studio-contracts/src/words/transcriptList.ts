import type { ProjectPath } from '../units.ts';
import type { TranscriptWord } from './transcript.ts';

export interface TranscriptRow {
  src: ProjectPath;
  /** Null: the file cannot be read. */
  sha: string | null;
  state: 'none' | 'queued' | 'running' | 'ready' | 'unavailable';
  reason?: string;
  code?: string;
  cause?: string;
  progress?: { phase: string; receivedBytes?: number; totalBytes?: number };
  unreadable?: 'damaged' | 'newer';
  language?: string;
  detectedLanguage?: string;
  readable?: boolean;
  provenance?: 'generated' | 'edited' | 'unknown' | 'missing';
  rewrittenWith?: TranscriptChoice;
}

export interface TranscriptChoice {
  language?: string;
  engine?: string;
  model?: string;
}

export interface TranscriptOptions {
  choice: TranscriptChoice;
  languages: { id: string; name: string }[];
  engines?: { id: string; name: string }[];
}

export interface PageWords {
  words: TranscriptWord[];
  detectedLanguage?: string;
  speakerNote?: string;
}

export type Queued = { kind: 'queued' } | { kind: 'unavailable'; reason: string };
