/*
 * Describes, as types alone, what is known of a podcast's recording, its cut, its versions and its
 * grading. `state` tells the members of `PodcastStatus` apart, so code must narrow to 'done'
 * before it reads the recording's details. Values typed `unknown` need a check of their own before
 * use.
 */
import type { Folder, Seconds } from '../units.ts';

/** What is known of the project's recording and of the cut made from it. */
export type PodcastStatus = { workflow?: 'edit-footage' } & (
  | { state: 'none' }
  | { state: 'running'; run: string; progress: Record<string, unknown> | null }
  | { state: 'failed'; folder: Folder; error: string }
  | { state: 'interrupted'; folder: Folder }
  | PodcastDone
);

export interface PodcastDone {
  state: 'done';
  folder: Folder;
  /** One for each camera. */
  rows: Record<string, unknown>[];
  mics: number;
  micNames: string[];
  people?: string[];
  voices?: { seats?: Record<string, unknown>[]; [detail: string]: unknown };
  captionStyles?: Record<string, string>;
  captionColors?: Record<string, string>;
  transcript?: unknown;
  transcribeError?: string;
  transcribeNeed?: string;
  reference?: unknown;
  madeWide?: unknown;
  format?: string;
  clip?: unknown;
  lanes?: unknown;
  /** Length of the whole recording. */
  recording: Seconds;
  episode?: EpisodeSettings & { seconds: Seconds; summary: string };
  notes?: unknown;
  /**
   * Keys besides `state` and `again` are let through as `unknown`, so a misspelt one still
   * compiles when read.
   */
  blend?: { state: 'blending' | 'done' | 'failed'; again?: boolean; [detail: string]: unknown };
  noise?: { state: 'cleaning' | 'done' | 'failed'; [detail: string]: unknown };
}

/**
 * Every setting may be absent, so `{}` is valid; `episode` in `PodcastDone` adds the required
 * `seconds` and `summary`.
 */
export interface EpisodeSettings {
  style?: string;
  silence?: string;
  fillers?: string;
  noise?: string;
  production?: unknown;
  captions?: unknown;
}

/**
 * No field is optional: lists and records with nothing in them must be given empty.
 */
export interface PodcastVersions {
  root: Folder;
  tree: Record<string, unknown>;
  folders: Record<string, Folder>;
  pending: string[];
  seconds: Record<string, Seconds>;
  clips: Record<string, unknown>[];
  implicit: boolean;
}

export interface Graded {
  cameras: number;
  asShot: number;
  entryId: string;
  look?: string;
  byCamera?: Record<string, unknown>;
}
