import type { EpisodeSeconds, RecordingSeconds } from '../../../podcast/clocks.ts';
import type { EpisodeSettings } from '../../../podcast/cutPlan.ts';
import type { PodcastAnswer, PodcastNeed, PodcastRefused } from '../../../podcast/podcastStatus.ts';
import type { Seat } from '../../../podcast/recordingSession.ts';
import type { Folder } from '../../../units.ts';
import { call } from '../../entry.ts';

export type EpisodeMade =
  | { ok: true; entryId: string; summary: string; blending: boolean; warning?: string; note?: string }
  | (PodcastRefused & {
      /** Sentences to show after `error`. */
      missing?: string[];
      need?: PodcastNeed;
      /** The voices must be given to people first. */
      voices?: true;
    });

/** The page shows a join by its key. */
export interface EpisodeJoin {
  key: string;
  at: EpisodeSeconds;
  duration: EpisodeSeconds;
}

/** Making the episode, and what its cuts look like. */
export const podcastCutBridge = {
  /** Answers when the episode is made, perhaps after an hour. */
  'podcast:episode': call<(project: Folder, settings: Partial<EpisodeSettings>) => EpisodeMade>({ tab: true }),
  'podcast:estimate': call<
    (
      project: Folder,
      settings: Partial<Pick<EpisodeSettings, 'silence' | 'fillers'>>,
    ) => { from: RecordingSeconds; seconds: EpisodeSeconds; ums: number; pauses: number } | null
  >({ tab: true }),
  'podcast:lastSettings': call<
    () =>
      | (Pick<EpisodeSettings, 'style' | 'silence' | 'fillers'> & {
          noise?: 'clean';
          production?: 'keep';
          captionStyles: Record<Seat, string>;
          captionColors: Record<Seat, string>;
          people: string[];
          /** Seconds of work for a second of sound. */
          noiseRate?: number;
        })
      | null
  >({ tab: true }),
  'podcast:undo': call<
    (
      project: Folder,
      entryId: string,
      options?: { withPlans?: boolean },
    ) => { ok: true } | { ok: false; reason: string }
  >({ tab: true }),
  'podcast:blendAgain': call<(project: Folder) => PodcastAnswer>({ tab: true }),
  'podcast:joins': call<(project: Folder) => EpisodeJoin[] | null>({ tab: true }),
  /** Makes a blended cut a hard one. */
  'podcast:unjoin': call<(project: Folder, key: string) => PodcastAnswer>({ tab: true }),
  'podcast:reelPreview': call<
    (
      project: Folder,
      withPerson: boolean,
    ) => PodcastAnswer<{
      still: string;
      /** Width over height. */
      aspect: number;
      title: string | null;
      word: string | null;
      small: string[];
      /** Cut out of the still; `crown`: where the head begins, as a share of the height. */
      person: { url: string; crown: number } | null;
    }>
  >({ tab: true }),
};
