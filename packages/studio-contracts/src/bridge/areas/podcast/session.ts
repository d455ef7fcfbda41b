import type { CameraPick, EpisodeCaptions, Seat } from '../../../podcast/recordingSession.ts';
import type { PodcastStatus } from '../../../podcast/podcastStatus.ts';
import type { Folder } from '../../../units.ts';
import { call, event } from '../../entry.ts';

type BySeat = Record<Seat, string | null>;

/** The recording: how it comes in, and who is on each camera. What is refused is thrown. */
export const podcastSessionBridge = {
  // `start` and `transcribe` answer when the work has ended, perhaps after an hour.
  'podcast:start': call<
    (
      project: Folder,
      folder: Folder,
      /** `only`: these files of the folder. */
      options?: { workflow?: 'edit-footage'; resume?: boolean; only?: string[] },
    ) => PodcastStatus
  >({ tab: true }),
  'podcast:status': call<(project: Folder) => PodcastStatus | null>({ tab: true }),
  'podcast:changed': event<{ projectPath: Folder; status: PodcastStatus }>({ tab: true }),
  /** Ends whatever runs for the project: line-up, episode, blending, clean-up. */
  'podcast:cancel': call<(project: Folder) => void>({ tab: true }),
  /** Null: no recording session. */
  'podcast:folderFacts': call<
    (folder: Folder) => {
      minutes: number;
      perCamera: { name: string; still: string | null; files: number; minutes: number }[];
      recorderFiles: number;
    } | null
  >({ tab: true }),
  'podcast:facts': call<
    (
      project: Folder,
      hear?: boolean,
    ) => {
      /** What could be done next, and why. */
      signals: Record<string, { why: string; chips: string[] }>;
      captions: Record<string, unknown> | null;
      heard?: unknown;
      hearing?: boolean;
    }
  >({ tab: true }),
  'podcast:transcribe': call<(project: Folder) => PodcastStatus>({ tab: true }),

  /** `discs`: where each person sits in the picture of everybody, as shares of it. */
  'podcast:stills': call<
    (
      project: Folder,
    ) => { camera: string; still: string; seatsAt?: number[]; discs?: { seat: Seat; x: number; y?: number }[] }[]
  >({ tab: true }),
  /** One for each camera, of the same moment. */
  'podcast:voiceClips': call<(project: Folder, voice: number) => { camera: string; src: string }[]>({ tab: true }),
  'podcast:micSample': call<(project: Folder, seat: Seat) => string | null>({ tab: true }),
  'podcast:warmMics': call<(project: Folder) => void>({ tab: true }),
  'podcast:linkVoices': call<(project: Folder) => PodcastStatus>({ tab: true }),
  'podcast:setLabel': call<(project: Folder, camera: string, pick: CameraPick) => PodcastStatus>({ tab: true }),
  'podcast:setPeople': call<
    (
      project: Folder,
      names: string[],
      picks: Record<string, CameraPick>,
      /** By voice; null: somebody else. */
      voices?: (Seat | null)[],
      offCamera?: string[],
    ) => PodcastStatus
  >({ tab: true }),
  'podcast:nudge': call<(project: Folder, camera: string, milliseconds: number) => PodcastStatus>({ tab: true }),
  /** How the words of all look who have no captions of their own. */
  'podcast:captionPick': call<(project: Folder, pick: EpisodeCaptions) => PodcastStatus>({ tab: true }),
  /** Null: the episode's own again. */
  'podcast:captionColors': call<(project: Folder, colors: BySeat) => PodcastStatus>({ tab: true }),
  'podcast:captionStyles': call<(project: Folder, styles: BySeat) => PodcastStatus>({ tab: true }),
};
