import type { ProjectPath } from '../units.ts';
import type { SpeakerHint } from './speakerNames.ts';
import type { TranscriptWord } from './transcript.ts';

/**
 * A sentence for the person, and what becomes of the recording. `retry`: it is tried again without being asked for.
 * `stage`: how far it had come when its time was up.
 */
export interface TranscriptFailure {
  code: 'no-words' | 'no-sound' | 'no-engine' | 'cannot-start' | 'changed' | 'failed';
  reason: string;
  retry?: boolean;
  cause?: TranscriptCause;
  stage?: string;
}

/**
 * Asks something of the person: `key` (a service), `limit` (credit), `offline`. About the file: `writing`, `length`,
 * `invalid_data`, `encode`, `too_long`, `bad_audio`. The others: `timeout`, `save`, `disk`, `vendor` (the service).
 */
export type TranscriptCause =
  | 'key'
  | 'limit'
  | 'offline'
  | 'writing'
  | 'length'
  | 'invalid_data'
  | 'encode'
  | 'too_long'
  | 'bad_audio'
  | 'timeout'
  | 'save'
  | 'disk'
  | 'vendor';

export interface TranscriptRow extends Partial<Pick<TranscriptFailure, 'reason' | 'code' | 'cause'>> {
  src: ProjectPath;
  /** Null: the file cannot be read. */
  sha: string | null;
  state: 'none' | 'queued' | 'running' | 'ready' | 'unavailable';
  /** With `ready`: nobody speaks in it. */
  silent?: true;
  progress?: TranscriptProgress;
  unreadable?: 'damaged' | 'newer';
  language?: string;
  detectedLanguage?: string;
  /** There are words, also while new ones are made. */
  readable?: boolean;
  provenance?: 'generated' | 'edited' | 'unknown' | 'missing';
  /** The words were made or corrected anew with this, and the old ones can be brought back. */
  rewrittenWith?: TranscriptChoice;
  /** What a reader should know of who speaks. */
  speakerNote?: string;
}

export interface TranscriptProgress {
  phase: 'download' | 'transcription';
  receivedBytes: number;
  totalBytes: number | null;
}

export interface TranscriptChoice {
  /** "auto", or a language's code as in "pt". */
  language: string;
}

export interface TranscriptOptions {
  choice: TranscriptChoice;
  /** The common ones first. */
  languages: { id: string; name: string; common?: true }[];
}

export interface PageWords {
  words: TranscriptWord[];
  detectedLanguage?: string;
  /** By the transcript's label of the speaker. */
  speakerHints?: Record<string, SpeakerHint>;
}

export type Queued = { kind: 'queued' } | { kind: 'unavailable'; reason: string };
