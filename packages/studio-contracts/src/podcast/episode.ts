import type { Box, Epoch, ProjectPath } from '../units.ts';
import type { EpisodeSeconds, EpisodeSpan, FileSeconds, RecordingSeconds, RecordingSpan } from './clocks.ts';
import type { CutPlan, CutPlanSummary, EpisodeSettings } from './cutPlan.ts';
import type { Seat } from './recordingSession.ts';

/** One piece of a file as the episode's page plays it. */
export interface EpisodeRow {
  kind: 'video' | 'audio';
  src: ProjectPath;
  start: EpisodeSeconds;
  duration: EpisodeSeconds;
  mediaStart: FileSeconds;
  track: number;
  camera?: string;
  seat?: Seat | null;
  zoom?: number;
  style?: string;
  /** What shows of the camera's picture, as shares of it; null: all that fits the frame. */
  crop?: Box | null;
  /** One of several pictures that show everybody side by side. */
  split?: true;
  fadeIn?: EpisodeSeconds;
  fadeOut?: EpisodeSeconds;
  /** Its sound is off: an um that stays in the picture. */
  silent?: true;
  /** Of the upright version. */
  portrait?: true;
  /** A blended cut: the key of its clip. */
  join?: string;
  fps?: number;
  /** The cut that it lies over: the last frame before it and the first one after it. */
  cut?: [CutFrame, CutFrame];
}

export interface CutFrame {
  rel: ProjectPath;
  frame: number;
  /** Of the file's content. */
  id: string;
}

/** A word as the episode plays it. */
export interface EpisodeWord extends EpisodeSpan {
  text: string;
  seat?: Seat | null;
  /** Where the word is in the transcript of the file that it comes from. */
  src?: ProjectPath;
  index?: number;
  id?: string;
}

/** What the page was made from. */
export interface EpisodeRows {
  schema: 1;
  rows: EpisodeRow[];
  words: EpisodeWord[];
  duration: EpisodeSeconds;
  keep: RecordingSpan[];
  /** By how much the episode's time is moved against the recording; 0: not at all. */
  shift: number;
  /** The page's fingerprint as it was written: another one means that somebody has edited it. */
  film?: string;
}

/** How the speakers were told apart. */
export type Seating =
  | { by: 'cameras' }
  | { by: 'one-mix'; linked: false; note?: string }
  | {
      by: 'one-mix';
      linked: true;
      voices: number;
      /** A person has said whose voice is whose. */
      answered: boolean;
      seats?: (Seat | null)[];
      unsure?: EpisodeSpan[];
      kept?: false;
    };

/** The plan that the episode was cut by, with the settings that it was made with. */
export interface EpisodePlan extends CutPlan, EpisodeSettings {
  fillers: EpisodeSettings['fillers'];
  /** How long the whole recording is. */
  recording: RecordingSeconds;
  seating?: Seating;
  /** Why it is not cut as it was asked for. */
  note?: string;
}

export interface EpisodeRecord extends EpisodeSettings {
  summary: CutPlanSummary;
  seconds: EpisodeSeconds;
  /** The page was changed by hand since it was made. */
  edited: boolean;
  /** The step of the project's history that made it. */
  undo?: string;
  /** By file, then by the word's id. */
  removed: Record<ProjectPath, Record<string, { kind: string; text: string }>>;
  introductions?: { name: string; at: EpisodeSeconds }[];
  seating?: Seating;
}

export interface PullQuote {
  text: string;
  speaker: string;
  time: EpisodeSeconds;
}

export interface ShowNotes {
  title: string;
  summary: string;
  chapters: { time: EpisodeSeconds; title: string }[];
  keyPoints: string[];
  quotes: PullQuote[];
  /** The cut has changed since. */
  stale: boolean;
}

export interface PodcastClip extends EpisodeSpan {
  /** "clip-1" and so on; never used twice in a project. */
  id: string;
  /** Its page; none while it is only planned. */
  file: ProjectPath;
  page?: false;
  reason: string;
  title: string;
  /** Its opening words. */
  hook: string;
  score: number;
  source: RecordingSpan;
  /** Its words are strong. */
  profane?: true;
  /** Its range was set by hand. */
  pinned?: true;
  /** Its title or description was written by hand. */
  edited?: true;
  camera?: string;
  titleStyle?: string;
  description?: string;
}

/** A step of the edit that a version can have in its own way. */
export interface RecordedPiece {
  piece: string;
  settings: Record<string, unknown>;
  entryId: string;
  label?: string;
  at: Epoch;
}
