import type { EncoderOptions } from './encoderOptions.ts';
import type { Epoch, Folder, ProjectPath } from '../units.ts';
import type { ExportChoices, RenderFormat } from './exportChoices.ts';
import type { FrameRate } from './frameRate.ts';

export interface RenderOptions {
  jobId: string;
  project: { dir: Folder; id: string };
  outputPath: string;
  format: RenderFormat;
  fps: FrameRate;
  quality: string;
  encoder: EncoderOptions;
  outputResolution?: string;
  composition?: ProjectPath;
  workers: string;
  framesCacheDir?: Folder;
  entry: string;
  asked?: ExportAsked;
}

export interface RenderState {
  status: 'rendering' | 'complete' | 'failed' | 'cancelled';
  stage?: string;
  /** 0 to 100. */
  progress: number;
  note?: string;
  error?: string;
  lastFrame?: number;
  progressAt?: Epoch;
  audioLoweredDb?: number;
}

/** One export in the line of running and waiting ones. */
export interface RenderEntry {
  jobId: string;
  projectPath: Folder;
  /** "MP4, 1080p" */
  label: string;
  settings: ExportChoices;
  cloud: boolean;
  queued: boolean;
  /** From 1, while queued. */
  place?: number;
  stage: string;
  stageSince: Epoch;
  progress: number;
  frames?: number;
  startedAt: Epoch;
  /** What a picture costs beside one of 1080p. */
  frameWeight: number;
}

/** One project's exports under way, the running one first. */
export interface ProjectRenders {
  projectPath: Folder;
  line: RenderEntry[];
  /** Exports of other projects in the same line. */
  others: number;
}

/** How the person came to an export's settings, for the usage figures. */
export interface ExportAsked {
  fpsSource?: 'picked' | 'inherited';
  /** How many exports of its project are in line, itself among them. */
  rendersInLine?: number;
  /** Whether the cloud could be chosen, and whether the place is the one that the panel opened with. */
  destination?: 'unoffered' | 'blocked' | 'kept' | 'switched';
}
