import type { FileEdit } from '../../runs/agentJob.ts';
import type { Epoch, Folder, ProjectPath } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface ProjectChange {
  projectPath: Folder;
  files: ProjectPath[];
  /** What others have changed in pages; a page knows what it has changed itself. */
  elements?: (FileEdit['name'] & { file: ProjectPath })[];
  /** The compositions that may look different now. Null: all. */
  films?: ProjectPath[] | null;
  /** Tokens of the app's own writes among the changes. */
  writes?: string[];
  /** The project's folder is no longer there. A report without it that follows says that it is back. */
  gone?: true;
  /** What happened to it, in a sentence. */
  words?: string;
  timing?: { seenAt: Epoch; sentAt: Epoch };
}

export const watcherBridge = {
  /** Done once the watch stands; without a project it only stops the last one. */
  'watcher:start': call<(project?: Folder) => void>({ tab: true }),
  'watcher:stop': call<() => void>({ tab: true }),
  'watcher:changed': event<ProjectChange>({ tab: true }),
  'watcher:stopped': event<{ projectPath: Folder; why?: 'moving' | 'kept' }>({ tab: true }),
};
