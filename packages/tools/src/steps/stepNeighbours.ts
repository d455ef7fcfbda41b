import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

export type Options = Record<string, { type: 'string' | 'boolean'; short?: string }>;

/** What steps need of the rest of the app; one that lacks its part says so. */
export interface StepNeighbours {
  /** Puts a project's folder into Home; answers its path there. */
  open: (folder: Folder) => Promise<Folder>;
  /** Lets a turn go on in another project; fails with the reason. */
  move?: (job: JobRecord, project: Folder) => Promise<void>;
  transcribe?: (
    file: string,
    how: { project: Folder; language?: string; signal: AbortSignal; tell: (notice: string) => void },
  ) => Promise<{ words: { text: string }[]; detectedLanguage?: string }>;
  /** The media tools of a turn, once they are installed. */
  mediaTools?: (job: JobRecord, how: { signal: AbortSignal; tell: (notice: string) => void }) => Promise<object>;
}
