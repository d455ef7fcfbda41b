import type { EpisodeSettings, Graded, PodcastStatus, PodcastVersions } from '../../podcast/podcastRecords.ts';
import type { Folder, Seconds } from '../../units.ts';
import { call, event } from '../entry.ts';

/** `error` is a sentence for the person. */
type Done<Result = unknown> = ({ ok: true } & Result) | { ok: false; error: string };

type Facts = Record<string, unknown>;
type BySeat = Record<string, string>;

/** `path`: the project to open now; null: stay. */
type Moved = { path: Folder | null };

export const podcastBridge = {
  // Intake. `start`, `episode` and `transcribe` answer when the work has ended, perhaps after an hour.
  'podcast:start': call<
    (
      project: Folder,
      folder: Folder,
      options: { workflow?: 'edit-footage'; resume?: boolean; only?: string[] },
    ) => PodcastStatus
  >({ tab: true }),
  'podcast:status': call<(project: Folder) => PodcastStatus | null>({ tab: true }),
  'podcast:changed': event<{ projectPath: Folder; status: PodcastStatus }>({ tab: true }),
  'podcast:cancel': call<(project: Folder) => void>({ tab: true }),
  'podcast:folderFacts': call<
    (folder: Folder) => { minutes: number; perCamera: number[]; recorderFiles: number } | null
  >({ tab: true }),
  'podcast:facts': call<
    (project: Folder, hear?: boolean) => { signals: Facts; captions: Facts | null; heard?: unknown; hearing?: true }
  >({ tab: true }),
  'podcast:transcribe': call<(project: Folder) => PodcastStatus>({ tab: true }),

  // Who is who
  'podcast:stills': call<(project: Folder) => { camera: string; still: string; seatsAt?: unknown; discs?: unknown }[]>({
    tab: true,
  }),
  'podcast:voiceClips': call<(project: Folder, voice: string) => string[]>({ tab: true }),
  'podcast:micSample': call<(project: Folder, seat: number) => string | null>({ tab: true }),
  'podcast:warmMics': call<(project: Folder) => void>({ tab: true }),
  'podcast:linkVoices': call<(project: Folder) => PodcastStatus>({ tab: true }),
  'podcast:setLabel': call<(project: Folder, camera: string, pick: string) => PodcastStatus>({ tab: true }),
  'podcast:setPeople': call<
    (project: Folder, names: string[], picks: Facts, voices: Facts, offCamera: string[]) => PodcastStatus
  >({ tab: true }),
  'podcast:nudge': call<(project: Folder, camera: string, milliseconds: number) => PodcastStatus>({ tab: true }),
  'podcast:captionColors': call<(project: Folder, colors: BySeat) => PodcastStatus>({ tab: true }),
  'podcast:captionStyles': call<(project: Folder, styles: BySeat) => PodcastStatus>({ tab: true }),

  // The cut
  'podcast:episode': call<
    (
      project: Folder,
      settings: EpisodeSettings,
    ) =>
      | { ok: true; entryId: string; summary: string; blending: boolean; warning?: string }
      | { ok: false; error: string; missing?: string[]; need?: string; voices?: unknown }
  >({ tab: true }),
  'podcast:estimate': call<
    (
      project: Folder,
      settings: Pick<EpisodeSettings, 'silence' | 'fillers'>,
    ) => { from: Seconds; seconds: Seconds } | null
  >({ tab: true }),
  'podcast:lastSettings': call<() => (EpisodeSettings & { captionStyles?: BySeat; noiseRate?: number }) | null>({
    tab: true,
  }),
  'podcast:undo': call<
    (project: Folder, entryId: string, options?: Facts) => { ok: true } | { ok: false; reason: string }
  >({ tab: true }),
  'podcast:blendAgain': call<(project: Folder) => Done>({ tab: true }),
  'podcast:joins': call<(project: Folder) => Facts[] | null>({ tab: true }),
  'podcast:unjoin': call<(project: Folder, join: Facts) => Done>({ tab: true }),
  'podcast:reelPreview': call<(project: Folder, withPerson: boolean) => Facts>({ tab: true }),

  // Colour
  'podcast:grade': call<(project: Folder) => Done<Graded> | { stopped: true }>({ tab: true }),
  'podcast:gradeProgress': event<{ projectPath: Folder; progress: Facts | null }>({ tab: true }),
  'podcast:gradeLook': call<(project: Folder, look: string) => Done<Graded>>({ tab: true }),
  'podcast:previewLook': call<
    (project: Folder, look: string) => Done<{ before: string; after: string; focus?: unknown }>
  >({ tab: true }),

  // Clips
  'podcast:clips': call<(project: Folder) => Facts[] | null>({ tab: true }),
  'podcast:planClips': call<(project: Folder, options?: Facts) => Done<{ planned: number; clips: Facts[] }>>({
    tab: true,
  }),
  'podcast:cancelPlanClips': call<(project: Folder) => void>({ tab: true }),
  'podcast:makeClip': call<(project: Folder, passage: Facts, options: Facts) => Done<{ clip: Facts }>>({ tab: true }),
  'podcast:trimClip': call<
    (
      project: Folder,
      clipId: string,
      range: { start: Seconds; end: Seconds } | null,
      options: { titleStyle?: string; copy?: boolean },
    ) => Done<{ clip: Facts }>
  >({ tab: true }),
  'podcast:clipVersion': call<(project: Folder, clipId: string, options: Facts) => Done<{ path: Folder; id: string }>>({
    tab: true,
  }),
  /** A `data:` address. */
  'podcast:poster': call<(project: Folder, clipId: string) => string | null>({ tab: true }),

  // Versions
  'podcast:versions': call<(project: Folder) => PodcastVersions | null>({ tab: true }),
  'podcast:versionsChanged': event<{ projectPath: Folder; view: PodcastVersions }>({ tab: true }),
  'podcast:newVersion': call<
    (
      project: Folder,
      seed: Facts,
      options?: { prepare?: boolean; background?: boolean },
    ) => Done<{ path: Folder; id: string; name: string }>
  >({ tab: true }),
  'podcast:switchVersion': call<(project: Folder, versionId: string) => Done<Moved>>({ tab: true }),
  'podcast:renameVersion': call<(project: Folder, versionId: string, name: string) => Done>({ tab: true }),
  'podcast:removeVersion': call<(project: Folder, versionId: string) => Done<Moved>>({ tab: true }),
  'podcast:changePiece': call<
    (
      project: Folder,
      change: { nodeId: string; settings: Facts; label: string; scope: 'all' | 'only' | 'new' },
    ) => Done<Moved>
  >({ tab: true }),
  'podcast:recordPiece': call<
    (project: Folder, what: { piece: string; settings: Facts; entryId: string; label?: string }) => Done
  >({ tab: true }),
  'podcast:carried': call<(project: Folder, value: Facts) => Done<{ path: Folder }>>({ tab: true }),
  'podcast:unfilePiece': call<(project: Folder, value: Facts) => Done>({ tab: true }),

  // Graphics
  'podcast:graphics': call<
    (project: Folder) => {
      stage: string;
      register?: string;
      palette?: unknown;
      look?: unknown;
      items: Facts[];
      people: Facts[];
      duration: Seconds;
      note?: string;
    }
  >({ tab: true }),
  /** All graphics, or one. */
  'podcast:build': call<(project: Folder, graphicId?: string) => Done>({ tab: true }),
  'podcast:graphicsBuild': event<{ projectPath: Folder; progress: Facts | null }>({ tab: true }),
  'podcast:chooseGraphicPicture': call<(project: Folder, graphicId: string) => Done<{ cancelled?: boolean }>>(),
  'podcast:setGraphicRemoved': call<(project: Folder, graphicId: string, removed: boolean) => Done>({ tab: true }),
  'podcast:settleGraphics': call<(project: Folder, as: 'skipped' | 'done') => Done>({ tab: true }),
};
