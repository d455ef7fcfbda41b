import type { ProjectPath } from '../units.ts';
import type { EpisodeSpan, RecordingSpan } from './clocks.ts';
import type { Seat } from './recordingSession.ts';

/** How an episode is cut; the names are keys of the tables beside this file. */
export interface EpisodeSettings {
  style: string;
  silence: string;
  fillers: 'cut' | 'mute' | 'off';
  noise: 'clean' | 'keep';
  /** Talk about the recording itself. */
  production: 'cut' | 'keep';
}

/** A word of the recording, as somebody has said it. */
export interface RecordedWord extends RecordingSpan {
  text: string;
  /** The place at the table of whoever says it. */
  seat?: Seat | null;
  /** The voice, as the speech service names it within one part of the recording. */
  speaker?: string;
  chunk?: number;
  /** Where the word is in the transcript of the file that it comes from. */
  src?: ProjectPath;
  id?: string;
  index?: number;
}

export interface PlannedCut extends RecordingSpan {
  /** `uncovered`: no camera ran. */
  why: 'um' | 'filler' | 'restart' | 'pause' | 'production' | 'uncovered';
  /** The file that the words belong to. */
  src?: ProjectPath;
  ids?: string[];
  texts?: string[];
  words?: number;
}

export interface PlanShot extends EpisodeSpan {
  camera: string;
  /** Null on the camera that shows everybody. */
  seat: Seat | null;
  /** 1: the camera's full picture. */
  zoom: number;
  cause: string;
}

export interface CutPlan extends Pick<EpisodeSettings, 'style' | 'silence' | 'fillers'> {
  schema: 1;
  /** In order, and apart. */
  keep: RecordingSpan[];
  cuts: PlannedCut[];
  /** The sound is silent here, the picture goes on. */
  mutes: PlannedCut[];
  shots?: PlanShot[];
}

export interface CutPlanSummary {
  ums: number;
  mutedUms: number;
  mutedFillers: number;
  restarts: number;
  fillers: number;
  pauses: number;
  /** Whole seconds. */
  production?: number;
  /** Seconds. */
  removed: number;
  cameraCuts?: number;
}
