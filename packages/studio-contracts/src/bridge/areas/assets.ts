import type { LinkedReference, LinkProgress, ReferenceReading } from '../../making/references.ts';
import type { ImportAnswer, ImportOptions, ImportProgress, OneUndo } from '../../media/importRecords.ts';
import type { Folder, ProjectPath, Size } from '../../units.ts';
import { call, event } from '../entry.ts';

export const assetsBridge = {
  /** Files and folders by their paths on disk; only what the person has handed over. */
  'assets:import': call<(project: Folder, paths: string[], options?: ImportOptions) => ImportAnswer>({ tab: true }),
  'assets:importDropped': call<(project: Folder, paths: string[], options?: ImportOptions) => ImportAnswer>({
    tab: true,
  }),
  'assets:importBytes': call<
    (project: Folder, file: { name: string; bytes: Uint8Array }, options?: ImportOptions) => ImportAnswer
  >({ tab: true }),
  'assets:importProgress': event<ImportProgress>({ tab: true }),
  /** The import then answers no files. */
  'assets:stopImport': call<(project: Folder, id: string) => void>({ tab: true }),
  'assets:inspectDrop': call<
    (paths: string[]) => {
      mediaCount: number;
      truncated: boolean;
      skipped: { links: number; notMedia: number; overCap: number };
    }
  >({ tab: true }),

  // Scenes of other projects
  'assets:placeProjectScene': call<
    (
      project: Folder,
      from: Folder,
      undo?: OneUndo,
    ) => { path: Folder; sourcePath: ProjectPath; copiedPaths: ProjectPath[]; size: Size }
  >({ tab: true }),
  'assets:removeProjectScene': call<(project: Folder, sourcePath: ProjectPath) => void>({ tab: true }),

  // References for a new video
  /** `too_big`: for the reader. `missed`: nobody reads it just now. Null: it went wrong, and `again` tries anew. */
  'assets:analyzeReference': call<
    (
      source: { url: string; again?: boolean } | { path: string; again?: boolean },
    ) => ReferenceReading | 'too_big' | 'missed' | null
  >({ tab: true }),
  /** Refuses a file that holds no video. */
  'assets:checkReference': call<(path: string) => void>({ tab: true }),
  /** Fetches the video behind a link; a refusal says what to do. One at a time for each page. Null: `stopLink`. */
  'assets:importLink': call<(link: { url: string }) => LinkedReference | null>({ tab: true }),
  'assets:linkProgress': event<LinkProgress>({ tab: true }),
  'assets:stopLink': call<() => void>({ tab: true }),
  /** Brings the file that a film shall follow into its project, where nobody hands it on to a service. */
  'assets:importReference': call<(project: Folder, path: string) => { name: ProjectPath }>({ tab: true }),
  'assets:importViralReference': call<(project: Folder, exampleId: string) => { name: string; template?: string }>({
    tab: true,
  }),

  // Files of what a person has begun and not finished
  'assets:draftFiles': call<(draft: string) => string[]>({ tab: true }),
  'assets:keepDraftFiles': call<(draft: string, paths: string[]) => void>({ tab: true }),
  'assets:dropDraftFiles': call<(draft: string, paths: string[]) => void>({ tab: true }),
  /** An address that a page can play, until it is released. */
  'assets:fileAddress': call<(path: string) => string | null>({ tab: true }),
  'assets:releaseAddress': call<(address: string) => void>({ tab: true }),
};
