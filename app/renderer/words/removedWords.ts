import type { EpisodeRecord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { flagOn } from '../frame/flags.ts';
import { noteError } from '../frame/reports.ts';
import { createFollowing } from '../player/listeners.ts';

type Removed = EpisodeRecord['removed'];

/** What the cut of an episode has taken out of its words, kept true for as long as somebody listens. */
export function createRemovedWords(project: Folder) {
  let removed: Removed = {};
  const keep = (status: PodcastStatus | null) => {
    // While something runs, the episode is still the one before.
    if (status?.state === 'running') return;
    const now = status?.state === 'done' ? (status.episode?.removed ?? {}) : {};
    if (JSON.stringify(now) === JSON.stringify(removed)) return;
    removed = now;
    tell();
  };
  const { subscribe, tell } = createFollowing(() => {
    if (!flagOn('desktop-podcast')) return () => undefined;
    desktop.podcast.status(project).then(keep, (failure: unknown) => noteError(failure, 'removedWords'));
    return desktop.podcast.onChanged(({ projectPath, status }) => projectPath === project && keep(status));
  });
  return { get: () => removed, subscribe };
}

/** The words that are out say what for. Those that somebody has put back say nothing any more. */
export function withRemoved(blocks: ScriptBlock[], removed: Removed): ScriptBlock[] {
  if (Object.keys(removed).length === 0) return blocks;
  return blocks.map((block) => {
    const own = removed[block.src];
    if (!own) return block;
    const words = block.words.map((word) => {
      const kind = word.cut || word.silenced ? own[word.id]?.kind : undefined;
      return kind ? { ...word, removedBy: kind as NonNullable<ScriptWord['removedBy']> } : word;
    });
    return { ...block, words };
  });
}
