import type { ExportChoices } from '@vantora/studio-contracts/render/exportChoices.ts';
import type { RenderOptions, RenderState } from '@vantora/studio-contracts/render/renderRecords.ts';
import type { RenderStageKey } from '@vantora/studio-contracts/render/renderStages.ts';
import type { Epoch, Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import type { PlaceFile } from './placeExport.ts';
import type { RenderLog } from './renderLog.ts';
import type { Place } from './room.ts';
import type { WorkFolders } from './workFolders.ts';

/** What is to be exported, as its asker settled it. */
export interface RenderOrder {
  options: Omit<RenderOptions, 'jobId' | 'outputPath'>;
  /** Remembered, so that the next export starts from them. */
  settings: ExportChoices;
  label: string;
  /** The saved file's name, without number and ending. */
  name: string;
  film: Size & { seconds: Seconds | null };
}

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
  log: RenderLog;
  /** What it needs on which disk, once that is known. */
  places?: Place[];
}

export interface RenderParts {
  /** The command that runs `vantora` with these arguments. */
  tool: (args: string[]) => { program: string; args: string[]; env: NodeJS.ProcessEnv };
  /** There and answering, or a refusal. */
  exportFolder: () => Promise<Folder>;
  workFolders: WorkFolders;
  placeFile: PlaceFile;
  signatureOf: (project: Folder) => Promise<string>;
  /** What the project's pages need before they are rendered. */
  preparePages: (project: Folder, signal: AbortSignal) => Promise<void>;
  /** A page to render in the film's place, where the film does not suit these settings. */
  standIn?: (
    options: RenderJob['options'],
  ) => Promise<{ composition?: string; note: string; done: () => Promise<void> } | undefined>;
}
