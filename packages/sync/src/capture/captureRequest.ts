import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Blob, PushLimits } from '../records.ts';
import type { FolderState } from './captureFolder.ts';

/** What is asked about a project's folder, and what the answer is. */
export interface FolderQuestions {
  capture: { ask: { limits: Readonly<PushLimits> }; answer: FolderState };
  entries: { ask: { paths: ProjectPath[] }; answer: CurrentEntry[] };
  /** Files whose content is known without reading them, as long as they still have the mark. */
  learn: { ask: { files: { path: ProjectPath; sha256: string; mark: string }[] }; answer: null };
}

export type FolderRequest = {
  [Kind in keyof FolderQuestions]: {
    kind: Kind;
    project: Folder;
    /** Where the digests of all projects are kept. */
    folder: Folder;
  } & FolderQuestions[Kind]['ask'];
}[keyof FolderQuestions];

/** What lies at a path. */
export interface CurrentEntry {
  /** Null for nothing. What is no file that travels has a size of -1, which no file has. */
  entry: Blob | null;
  /** Changes with what it holds. */
  mark: string;
}
