import { createPodcastRuns } from '@vantora/podcast/podcastRuns.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** What all work on a recording shares. */
export const podcastOf = oncePerApp((_host: Host) => ({ runs: createPodcastRuns() }));
