import { createEpisodeThread } from '@vantora/podcast/episode/episodeThread.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** The one thread that reads whole talks. */
export const episodeThreadOf = oncePerApp((host: Host) => {
  const { ask, end } = createEpisodeThread();
  host.cleanup.add(end);
  return { ask };
});
