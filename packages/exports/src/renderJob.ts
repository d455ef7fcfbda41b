import type { RenderState } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { RenderStageKey } from '@vantora/studio-contracts/exports/renderStages.ts';
import type { Epoch, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Child } from '@vantora/system/process/startChild.ts';
import type { KeptClouds } from './keptClouds.ts';
import type { PlaceFile } from './placeExport.ts';
import type { RenderOrder } from './renderOrder.ts';
import type { RenderLog } from './renderLog.ts';
import type { Place, VolumeKind } from './room.ts';
import type { WorkFolders } from './workFolders.ts';

export interface RenderJob extends RenderOrder {
  id: string;
  state: RenderState;
  startedAt: Epoch;
  stageKey: RenderStageKey;
  stageSince: Epoch;
  queued: boolean;
  stop: AbortController;
  /** Who called it off: "person", "quit". */
  stoppedBy?: string;
  /** The cloud has taken it, and goes on with it while the app is closed. */
  isOrdered?: true;
  log: RenderLog;
  /** What it needs on which disk, once that is known. */
  places?: Place[];
  /** Bytes on the disk that the film is written to. `own`: the most that the export itself was seen to hold. */
  disk?: { kind: VolumeKind; freeAtStart: number; leastFree: number; own?: number };
  /** What it is being made ready with. */
  step: 'disk' | 'scenes' | 'browser' | 'cli';
  exportFolder?: Folder;
}

/** A page that is rendered in the film's place, and goes afterwards. */
export interface StandIn {
  composition?: ProjectPath;
  done: () => Promise<void>;
}

/** Makes one graded video of an episode's cameras. Nothing for a film without cameras. */
export type FlattenCameras = (
  options: RenderJob['options'],
  how: { signal: AbortSignal; onProgress: (done: number, total: number) => void },
) => Promise<(StandIn & { missing: string[] }) | undefined>;

export interface RenderParts {
  /** The command that runs `vantora` with these arguments. */
  tool: (args: string[]) => { program: string; args: string[]; env: NodeJS.ProcessEnv };
  /** The same command, begun before it was asked for; see `createReadyRenderer`. */
  takeReady?: (args: string[], project: Folder, fingerprint: string) => Child | undefined;
  /** There and answering, or a refusal. */
  exportFolder: (project: Folder) => Promise<Folder>;
  /** Settles when there is a browser to record with. */
  browserReady: (signal: AbortSignal) => Promise<void>;
  /** Fails when the film names scenes that cannot be rendered. */
  checkScenes: (project: Folder) => Promise<void>;
  /** A film is about to be saved here, which may be inside its project. */
  beforeSave: (project: Folder, file: string) => Promise<void>;
  flattenCameras: () => FlattenCameras | undefined;
  keptClouds: KeptClouds;
  /** Lets the tool have that film rendered at the person's cost; nothing while nobody is signed in. */
  cloudAccess: (
    key: string,
    onOrdered: () => void,
  ) => Promise<{ address: string; token: string; release: () => void } | undefined>;
  /** Saves the film of a render that is complete there. False: there is none. */
  fetchCloudFilm: (key: string, file: string, signal: AbortSignal) => Promise<boolean>;
  /** The project came from somebody else. */
  isReceived: (project: Folder) => Promise<boolean>;
  workFolders: WorkFolders;
  placeFile: PlaceFile;
  signatureOf: (project: Folder) => Promise<string>;
  /** What the project's pages need before they are rendered. */
  preparePages: (project: Folder, signal: AbortSignal) => Promise<void>;
  /** A page to render in the film's place, where the film does not suit these settings. */
  standIn?: (options: RenderJob['options']) => Promise<(StandIn & { note: string }) | undefined>;
}
