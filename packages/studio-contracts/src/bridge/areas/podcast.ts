import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const podcastBridge = {
  'podcast:blendAgain': call<(project: Folder) => { error: string }>({ tab: true }),
  'podcast:build': call<(project: Folder, graphicId?: string) => { error: string }>({ tab: true }),
  'podcast:cancel': call<(project: Folder) => void>({ tab: true }),
  'podcast:cancelPlanClips': call<(project: Folder) => void>({ tab: true }),
  'podcast:captionColors': call<(project: Folder, details: { seat: unknown }) => unknown>({ tab: true }),
  'podcast:captionStyles': call<(project: Folder, details: { seat: unknown }) => unknown>({ tab: true }),
  'podcast:carried': call<(project: Folder, value: unknown) => { ok: boolean; error: string }>({ tab: true }),
  'podcast:changePiece': call<
    (
      project: Folder,
      details: { nodeId: string; settings: unknown; label: string; scope: 'all' },
    ) => { ok: boolean; error: string }
  >({ tab: true }),
  'podcast:chooseGraphicPicture': call<(project: Folder, graphicId: string) => unknown>(),
  'podcast:clips': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:clipVersion': call<
    (
      project: Folder,
      clipId: string,
      details: { seed: unknown; titleStyle: unknown },
    ) => { ok: boolean; path: string; error: string }
  >({ tab: true }),
  'podcast:episode': call<
    (
      project: Folder,
      details: {
        style: unknown;
        silence: unknown;
        fillers: unknown;
        noise: unknown;
        production: unknown;
        captions: unknown;
      },
    ) => {
      ok: boolean;
      entryId: string;
      summary: unknown;
      blending: unknown;
      error: string;
      missing?: unknown;
      need?: unknown;
      voices?: unknown;
    }
  >({ tab: true }),
  'podcast:estimate': call<
    (project: Folder, details: { silence: unknown; fillers: unknown }) => { from: unknown; seconds: unknown } | null
  >({ tab: true }),
  'podcast:facts': call<
    (project: Folder, hear?: string) => { signals: unknown; captions: unknown; heard?: unknown; hearing?: unknown }
  >({ tab: true }),
  'podcast:folderFacts': call<(folder: string) => unknown>({ tab: true }),
  'podcast:grade': call<(project: Folder) => { ok: boolean; cameras: unknown; asShot: unknown; entryId: string }>({
    tab: true,
  }),
  'podcast:gradeLook': call<
    (
      project: Folder,
      look: unknown,
    ) => { ok: boolean; look: unknown; cameras: unknown; asShot: unknown; entryId: string; byCamera?: unknown }
  >({ tab: true }),
  'podcast:graphics': call<
    (project: Folder) => {
      stage: unknown;
      register: unknown;
      palette: unknown;
      look: unknown;
      items: unknown;
      people: unknown;
      duration: unknown;
      note?: unknown;
    }
  >({ tab: true }),
  'podcast:joins': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:lastSettings': call<
    () => {
      style: unknown;
      silence: unknown;
      fillers: unknown;
      noise?: unknown;
      captionStyles: unknown;
      noiseRate?: unknown;
    } | null
  >({ tab: true }),
  'podcast:linkVoices': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:makeClip': call<
    (
      project: Folder,
      passage: unknown,
      details: { range: unknown; copy: unknown; titleStyle: unknown; captions: unknown },
    ) => unknown
  >({ tab: true }),
  'podcast:micSample': call<(project: Folder, seat: string) => unknown>({ tab: true }),
  'podcast:newVersion': call<
    (
      project: Folder,
      seed: unknown,
      details: { prepare?: unknown; background?: unknown },
    ) => { ok: boolean; path: string; id: string; error: string }
  >({ tab: true }),
  'podcast:nudge': call<(project: Folder, camera: string, milliseconds: number) => unknown>({ tab: true }),
  'podcast:changed': event<{ projectPath: Folder; status: unknown }>({ tab: true }),
  'podcast:gradeProgress': event<{ projectPath: Folder; progress: unknown }>({ tab: true }),
  'podcast:graphicsBuild': event<{ projectPath: Folder }>({ tab: true }),
  'podcast:versionsChanged': event<{ projectPath: Folder; view: unknown }>({ tab: true }),
  'podcast:planClips': call<
    (project: Folder, details?: Record<string, unknown>) => { ok: boolean; planned: unknown; error: string }
  >({ tab: true }),
  'podcast:poster': call<(project: Folder, clipId: string) => unknown>({ tab: true }),
  'podcast:previewLook': call<(project: Folder, look: unknown) => unknown>({ tab: true }),
  'podcast:recordPiece': call<
    (project: Folder, details: { piece: unknown; settings: unknown; entryId: string; label?: string }) => unknown
  >({ tab: true }),
  'podcast:reelPreview': call<(project: Folder, withPerson: string) => unknown>({ tab: true }),
  'podcast:removeVersion': call<(project: Folder, versionId: string) => { ok: boolean; path: unknown; error: string }>({
    tab: true,
  }),
  'podcast:renameVersion': call<(project: Folder, versionId: string, name: string) => { error: string }>({ tab: true }),
  'podcast:setGraphicRemoved': call<(project: Folder, graphicId: string, removed: boolean) => unknown>({ tab: true }),
  'podcast:setLabel': call<(project: Folder, camera: string, pick: unknown) => unknown>({ tab: true }),
  'podcast:setPeople': call<
    (project: Folder, names: unknown, picks: unknown, voices: unknown, offCamera: unknown) => unknown
  >({ tab: true }),
  'podcast:settleGraphics': call<(project: Folder, choice: 'skipped' | 'done') => unknown>({ tab: true }),
  'podcast:start': call<
    (project: Folder, folder: string, details: { workflow: unknown; resume: unknown; only: unknown }) => unknown
  >({ tab: true }),
  'podcast:status': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:stills': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:switchVersion': call<(project: Folder, versionId: string) => { ok: boolean; error: string }>({ tab: true }),
  'podcast:transcribe': call<(project: Folder) => unknown>({ tab: true }),
  'podcast:trimClip': call<
    (project: Folder, clipId: string, rangeOrNull: unknown, details: { titleStyle: unknown; copy: unknown }) => unknown
  >({ tab: true }),
  'podcast:undo': call<(project: Folder, entryId: string, option?: string) => { reason: string }>({ tab: true }),
  'podcast:unfilePiece': call<(project: Folder, value: unknown) => { error: string }>({ tab: true }),
  'podcast:unjoin': call<(project: Folder, join: unknown) => { error: string }>({ tab: true }),
  'podcast:versions': call<
    (project: Folder) => {
      root: unknown;
      tree: unknown;
      folders: unknown;
      pending: unknown;
      seconds: unknown;
      clips: unknown;
      implicit: unknown;
    } | null
  >({ tab: true }),
  'podcast:voiceClips': call<(project: Folder, voice: string) => unknown>({ tab: true }),
  'podcast:warmMics': call<(project: Folder) => void>({ tab: true }),
};
