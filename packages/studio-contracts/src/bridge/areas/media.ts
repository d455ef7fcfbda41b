import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const mediaBridge = {
  'media:cancelRemoveBackground': call<(project: Folder, clipPath: string) => void>({ tab: true }),
  'media:cancelReplaceBackground': call<(project: Folder, clipPath: string, vnaId: string) => void>({ tab: true }),
  'media:check': call<
    (project: Folder, relpathOrKind: unknown, kind?: string) => 'ready' | 'gone' | 'not-a-file' | 'outside'
  >({ tab: true }),
  'media:createFolder': call<(project: Folder, relativeFolder: unknown) => void>({ tab: true }),
  'media:folders': call<(project: Folder) => string[]>({ tab: true }),
  'media:library': call<() => unknown>({ tab: true }),
  'media:libraryImport': call<(project: Folder, sha: string, undoKey?: string) => unknown>({ tab: true }),
  'media:list': call<(project: Folder, details?: { pages: unknown; allFiles: unknown }) => unknown>({ tab: true }),
  'media:removeBackgroundProgress': event<{
    projectPath: Folder;
    relPath: string;
    percent: unknown;
    secondsLeft: unknown;
  }>({ tab: true }),
  'media:replaceBackgroundProgress': event<{ projectPath: Folder; relPath: string; percent: unknown }>({ tab: true }),
  'media:open': call<(project: Folder, relPath: string) => void>(),
  'media:remove': call<(project: Folder, relPath: string) => boolean>({ tab: true }),
  'media:removeBackground': call<
    (
      project: Folder,
      clipPath: string,
      details: unknown,
      details3: { cloud: unknown },
    ) => { path: string; vnaId: string }
  >({ tab: true }),
  'media:removeBackgroundPlan': call<
    (
      project: Folder,
      clipPath: string,
      target?: unknown,
    ) => { local: unknown; cloud: unknown; usd: unknown; onPlan: unknown; cutOut: unknown }
  >({ tab: true }),
  'media:replaceBackground': call<
    (
      project: Folder,
      clipPath: string,
      details: { file: unknown; vnaId: string; selector: unknown },
      details3: { prompt: unknown; kind: unknown; width: unknown; height: unknown; seconds: unknown },
    ) => unknown
  >({ tab: true }),
  'media:reveal': call<(project: Folder, relPath: string) => void>(),
};
