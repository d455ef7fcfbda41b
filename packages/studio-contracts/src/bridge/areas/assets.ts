import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const assetsBridge = {
  'assets:analyzeReference': call<(details: { again?: unknown }) => unknown>({ tab: true }),
  'assets:draftFiles': call<(folderName: unknown) => string[]>({ tab: true }),
  'assets:fileAddress': call<(project: Folder) => unknown>({ tab: true }),
  'assets:import': call<(project: Folder, list: string[], via?: string, undoKey?: string) => unknown>({ tab: true }),
  'assets:importBytes': call<
    (project: Folder, details: { name: string; type: unknown; bytes: unknown }, undoKey?: string) => unknown
  >({ tab: true }),
  'assets:importDropped': call<
    (
      project: Folder,
      list: string[],
      undokeyOrFolder: unknown,
      via?: string,
      details?: { replacement: unknown },
    ) => unknown
  >({ tab: true }),
  'assets:importLink': call<(details: { url: string }) => unknown>({ tab: true }),
  'assets:importViralReference': call<(project: Folder, exampleId: string) => { name: string; template?: unknown }>({
    tab: true,
  }),
  'assets:inspectDrop': call<
    (list: string[]) => {
      mediaCount: unknown;
      truncated: unknown;
      skipped: { links: unknown; notMedia: unknown; overCap: unknown };
    }
  >({ tab: true }),
  'assets:placeProjectScene': call<
    (
      project: Folder,
      projectFolder: string,
      value: unknown,
    ) => { path: string; sourcePath: string; copiedPaths: unknown; size: unknown }
  >({ tab: true }),
  'assets:releaseAddress': call<(address: string) => void>({ tab: true }),
  'assets:removeProjectScene': call<(project: Folder, sourcePath: string) => void>({ tab: true }),
  'assets:stopLink': call<() => void>({ tab: true }),
};
