import type { PictureCommit, PictureCommitted } from '../../media/pictureCommit.ts';
import type {
  PictureElement,
  PictureMask,
  PictureSelection,
  ProposedSelection,
  SelectionPick,
  SelectionPrompts,
} from '../../media/pictureSelection.ts';
import type { Folder, ProjectPath, Size } from '../../units.ts';
import { call, event } from '../entry.ts';

/** `projectId` is the project's folder. */
type Picture = { projectId: Folder; assetPath: ProjectPath };
type ShownPicture = PictureElement & { projectId: Folder };

export const imageBridge = {
  // Models
  /**
   * `supported`: pictures can be worked on here, once what it takes is downloaded. `models`: by id, the bytes still to
   * download. `video`: things can be cut out of recordings too.
   */
  'image:status': call<
    () => { supported: boolean; models: Record<string, number>; runtimeBytes: number; video: boolean }
  >({ tab: true }),
  /** The runtime comes along. False: called off. */
  'image:ensureModels': call<(models: string[]) => boolean>({ tab: true }),
  'image:cancelModels': call<() => void>({ tab: true }),
  /** Bytes. `id`: a model's, or "runtime". */
  'image:modelProgress': event<{ id: string; received: number; total: number }>({ tab: true }),

  // Choosing a thing on a picture
  'image:prepare': call<(picture: Picture) => Size & { imageKey: string }>({ tab: true }),
  /** What the picture is of, with everything around it left out. */
  'image:subject': call<(what: { imageKey: string }) => PictureSelection>({ tab: true }),
  'image:segment': call<
    (
      what: SelectionPrompts & {
        imageKey: string;
        pick: SelectionPick;
        purpose: 'select' | 'hover';
      },
    ) => PictureSelection | { error: string }
  >({ tab: true }),
  /** `onlyClicked` leaves out what hangs together with no point that was clicked. */
  'image:finalize': call<(what: { token: string; onlyClicked?: boolean }) => PictureMask>({ tab: true }),

  // A coding agent that looks at what was clicked
  'image:clickAgentOpen': call<() => void>({ tab: true }),
  'image:clickAgentClose': call<() => void>({ tab: true }),
  /** Null: it has nothing to say, or a later click took its place. */
  'image:clickAsk': call<(what: Picture & { at: [x: number, y: number] }) => ProposedSelection | null>({ tab: true }),
  'image:clickCancel': call<() => void>({ tab: true }),
  'image:clickProgress': event<{ stage: 'looking' | 'refining'; round: number }>({ tab: true }),
  'image:proposedSelection': event<ProposedSelection & { projectPath: Folder; asset: ProjectPath }>({ tab: true }),

  // Changing the picture
  /** The picture without what the mask covers, as a PNG of its size. `workSize`: the longer side that is thought in. */
  'image:fill': call<(what: { imageKey: string; mask: PictureMask; workSize: number; dilate: number }) => Uint8Array>({
    tab: true,
  }),
  'image:commit': call<(change: PictureCommit) => PictureCommitted>({ tab: true }),
  'image:undoCommit': call<
    (what: { projectId: Folder; historyEntryId: string }) => { ok: true } | { ok: false; reason: string }
  >({ tab: true }),
  /** Every element that shows the same original shows the cleaned picture. */
  'image:useEverywhere': call<(picture: ShownPicture) => { updated: number; historyEntryId: string }>({ tab: true }),
  'image:restoreOriginal': call<(picture: ShownPicture) => { historyEntryId: string }>({ tab: true }),
};
