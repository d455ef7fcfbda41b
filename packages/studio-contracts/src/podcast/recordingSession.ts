import type { Folder, Size } from '../units.ts';
import type { FileSeconds, RecordingSeconds } from './clocks.ts';

/** A path in the folder of the recording session, with "/" between its parts. */
export type SessionPath = string;

/** One person at the table, from 0 to 7: words, turns, captions and names are kept by it. */
export type Seat = number;

export interface SessionFile {
  rel: SessionPath;
  duration: FileSeconds;
  /** `doubtful` is placed too; `unplaced`: its sound fits nowhere. */
  status: 'placed' | 'doubtful' | 'unplaced';
  /** How much faster than the recorder's clock this file's clock runs; 1: alike. */
  s: number;
  /** The largest error of timing that is left, in milliseconds. */
  maxResidualMs: number;
  /** More than one where the recording jumps. */
  segments: { start: RecordingSeconds; mediaStart: FileSeconds; duration: RecordingSeconds }[];
}

export interface SessionCamera {
  /** The name of its folder. */
  name: string;
  fps: number;
  size: Size;
  /** A camera that was stopped in between has several. */
  runs: SessionFile[][];
}

export interface PlacedClip {
  camera: string;
  rel: SessionPath;
  start: RecordingSeconds;
  mediaStart: FileSeconds;
  duration: RecordingSeconds;
}

/** What was found in the folder of a recording session. */
export interface SessionAnalysis {
  cameras: SessionCamera[];
  session: {
    duration: RecordingSeconds;
    clips: PlacedClip[];
    /** The sound that the episode plays. */
    audio: { rel: SessionPath; start: RecordingSeconds }[];
    flags: { rel: SessionPath; reason: string }[];
  };
  /** For each sound of the session, in its order, the recorder's files that are mixed into it. */
  takes: { mixes: SessionPath[][] }[];
  /** The recorder's tracks, a list for each recording; one of two or more has a microphone for each person. */
  mics: SessionPath[][];
  /** The file by whose clock the others are placed. */
  reference?: SessionPath;
}

/** Whom a camera shows: somebody, everybody, or nobody. */
export type CameraPick = Seat | 'wide' | null;

/** A caption look of the app, with colours that go over its own. */
export interface EpisodeCaptions {
  style: string;
  text?: string;
  highlight?: string;
}

export interface CameraLabels {
  /** The camera that shows everybody. */
  wide: string | null;
  seats: Seat[];
  /** `by`: a person has said so, and no guess goes over it. */
  labels: { camera: string; seat: Seat | null; wide?: true; by?: 'person' }[];
  people?: string[];
  captionStyles?: Record<Seat, string>;
  captionColors?: Record<Seat, string>;
  /** The episode's own captions; null: they are turned off. */
  captionPick?: EpisodeCaptions | null;
  /** Whose voice is whose, where all cameras share one sound. */
  voices?: { key: string; seats: (Seat | null)[]; offCamera?: string[] };
}

/** What every later step reads of the session; a step of the project's history keeps each change. */
export interface CameraRecord {
  schema: 1;
  folder: Folder;
  analysis: SessionAnalysis;
  labels?: CameraLabels;
  /** Milliseconds that a person has moved a camera by. */
  nudges?: Record<string, number>;
}

/** One camera, as pages show it. */
export interface CameraRow {
  camera: string;
  files: number;
  placed: number;
  unplaced: number;
  doubtful: number;
  breaks: number;
  driftFixed: boolean;
  seat: Seat | null;
  confirmed: boolean;
  wide: boolean;
  nudgeMs: number;
  fps: number;
  firstStart: RecordingSeconds | null;
  problems: string[];
}
