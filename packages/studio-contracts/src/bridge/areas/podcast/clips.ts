import type { EpisodeSpan } from '../../../podcast/clocks.ts';
import type { PodcastClip } from '../../../podcast/episode.ts';
import type { PodcastAnswer } from '../../../podcast/podcastStatus.ts';
import type { Folder } from '../../../units.ts';
import { call } from '../../entry.ts';

interface ClipCopy {
  title?: string;
  description?: string;
}

interface ClipLook {
  titleStyle?: string;
  /** As the caption styles of a film are picked; null: none. */
  captions?: Record<string, unknown> | null;
}

/** Short upright films out of the episode. */
export const podcastClipsBridge = {
  'podcast:clips': call<(project: Folder) => PodcastClip[] | null>({ tab: true }),
  /** Waits for the cut to be blended first, then reads it. `planned`: a model has picked them. */
  'podcast:planClips': call<(project: Folder) => PodcastAnswer<{ planned: boolean; clips: PodcastClip[] }>>({
    tab: true,
  }),
  'podcast:cancelPlanClips': call<(project: Folder) => void>({ tab: true }),
  'podcast:makeClip': call<
    (
      project: Folder,
      passage: EpisodeSpan,
      options?: ClipLook & { copy?: ClipCopy },
    ) => PodcastAnswer<{ clip: PodcastClip }>
  >({ tab: true }),
  /** `range`: null leaves it. */
  'podcast:trimClip': call<
    (
      project: Folder,
      clipId: string,
      range: EpisodeSpan | null,
      options?: { titleStyle?: string; copy?: ClipCopy },
    ) => PodcastAnswer<{ clip: PodcastClip }>
  >({ tab: true }),
  /** A version of the project that is this clip alone. */
  'podcast:clipVersion': call<
    (
      project: Folder,
      clip: string | (EpisodeSpan & { title: string; hook?: string }),
      options?: ClipLook & { seed?: Record<string, unknown>[] },
    ) => PodcastAnswer<{ path: Folder; id: string }>
  >({ tab: true }),
  /** A `data:` address. */
  'podcast:poster': call<(project: Folder, clipId: string) => string | null>({ tab: true }),
};
