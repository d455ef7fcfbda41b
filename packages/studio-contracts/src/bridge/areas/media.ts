import type { PayNeed } from '../../account/accountState.ts';
import type { PatchTarget } from '../../edits/patchTarget.ts';
import type { GoneMedia, ImportAnswer, ImportOptions, LibraryFile } from '../../media/importRecords.ts';
import type { ListedMedia, MediaKind } from '../../media/mediaRecord.ts';
import type { Folder, ProjectPath, Seconds, Size } from '../../units.ts';
import { call, event } from '../entry.ts';

/** The element that is to show the new file. */
type ClipTarget = Pick<PatchTarget, 'vnaId' | 'selector'> & { file: ProjectPath };

export const mediaBridge = {
  'media:list': call<(project: Folder, options?: { pages?: boolean; allFiles?: boolean }) => ListedMedia[]>({
    tab: true,
  }),
  /** Lengths and fonts that a list before has left out are known now. */
  'media:learned': event<{ projectPath: Folder }>({ tab: true }),
  'media:folders': call<(project: Folder) => ProjectPath[]>({ tab: true }),
  'media:createFolder': call<(project: Folder, folder: ProjectPath) => void>({ tab: true }),
  'media:remove': call<(project: Folder, path: ProjectPath) => boolean>({ tab: true }),
  'media:open': call<(project: Folder, path: ProjectPath) => void>(),
  'media:reveal': call<(project: Folder, path: ProjectPath) => void>(),
  'media:check': call<
    (
      project: Folder,
      what: ProjectPath | { kind: 'library'; sha: string } | { kind: 'project'; path: ProjectPath },
      kind?: MediaKind,
    ) => 'ready' | 'gone' | 'not-a-file' | 'outside'
  >({ tab: true }),
  /** What may stand in for a file that the film names and that is not there. */
  'media:gone': call<(project: Folder, path: ProjectPath) => GoneMedia>({ tab: true }),
  /** The film names the new place from now on; null: the person lets the file go. */
  'media:relink': call<(project: Folder, from: ProjectPath, to: ProjectPath | null) => void>({ tab: true }),

  // Files the person used in other projects
  'media:library': call<() => LibraryFile[]>({ tab: true }),
  'media:libraryImport': call<(project: Folder, sha: string, options?: ImportOptions) => ImportAnswer>({ tab: true }),

  // Backgrounds
  'media:removeBackgroundPlan': call<
    (
      project: Folder,
      clip: ProjectPath,
      target?: ClipTarget,
    ) => {
      /** Time it takes on this computer, as far as can be told; null: it cannot. */
      local: { low: Seconds; high: Seconds } | null;
      /** The service can do it now. */
      cloud: boolean;
      /** What lacks before it can. */
      need?: PayNeed | 'sign-in';
      /** In credits of the plan. */
      credits?: number;
      onPlan?: boolean;
      /** The file has no background any more. */
      cutOut: boolean;
    }
  >({ tab: true }),
  'media:removeBackground': call<
    (
      project: Folder,
      clip: ProjectPath,
      target: ClipTarget | null,
      options: { cloud: boolean },
    ) => { path: ProjectPath; vnaId?: string }
  >({ tab: true }),
  'media:cancelRemoveBackground': call<(project: Folder, clip: ProjectPath) => void>({ tab: true }),
  'media:removeBackgroundProgress': event<{
    projectPath: Folder;
    relPath: ProjectPath;
    percent: number;
    secondsLeft?: Seconds;
  }>({ tab: true }),
  /**
   * What a new background costs, with taking the old one off, and what it costs at `most`: takes that are no good are made
   * again. `seconds`: how long it takes.
   */
  'media:replaceBackgroundPlan': call<
    (
      project: Folder,
      clip: ProjectPath,
      target: ClipTarget,
      kind: 'video' | 'image',
    ) => { credits: number; most: number; seconds: Seconds; onPlan?: boolean; need?: PayNeed | 'sign-in' }
  >({ tab: true }),
  'media:replaceBackground': call<
    (
      project: Folder,
      clip: ProjectPath,
      target: ClipTarget,
      /** `most`: what the person has agreed to. */
      wish: Size & { prompt: string; kind: 'video' | 'image'; most: number },
    ) => { path: ProjectPath; vnaId: string; /** Why the person may want another one. */ doubt?: string }
  >({ tab: true }),
  'media:cancelReplaceBackground': call<(project: Folder, clip: ProjectPath, vnaId: string) => void>({ tab: true }),
  'media:replaceBackgroundProgress': event<{
    projectPath: Folder;
    relPath: ProjectPath;
    vnaId: string | null;
    percent: number;
  }>({ tab: true }),
};
