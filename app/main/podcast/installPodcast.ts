import { records } from '@vantora/podcast/projectPaths.ts';
import { readWorkflow } from '@vantora/podcast/session/projectWorkflow.ts';
import { adoptRender } from '@vantora/podcast/preview/adoptRender.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { buildGraphicsHandlers } from './graphicsHandlers.ts';
import { buildJoinHandlers } from './joinHandlers.ts';
import { buildClipHandlers } from './clipHandlers.ts';
import { buildColourHandlers } from './colourHandlers.ts';
import { keepEpisodeCaptions } from './episodeCaptions.ts';
import { buildEpisodeHandlers } from './episodeHandlers.ts';
import { buildPeopleHandlers } from './peopleHandlers.ts';
import { podcastOf } from './podcastService.ts';
import { keepLanes } from './lanesService.ts';
import { podcastUsageOf } from './podcastUsage.ts';
import { buildSessionHandlers } from './sessionHandlers.ts';
import { sessionsOf } from './sessionService.ts';
import { buildVersionHandlers, followVersions } from './versionHandlers.ts';

/** Talks with several cameras, and the person's own footage. A line for each table of the bridge's area. */
export function installPodcast(host: Host): void {
  const { counted } = podcastUsageOf(host);
  host.handlers.add(counted(buildSessionHandlers(host)));
  host.handlers.add(counted(buildEpisodeHandlers(host)));
  host.handlers.add(counted(buildPeopleHandlers(host)));
  host.handlers.add(buildJoinHandlers(host));
  host.handlers.add(buildClipHandlers(host));
  host.handlers.add(buildColourHandlers(host));
  host.handlers.add(buildVersionHandlers(host));
  host.handlers.add(buildGraphicsHandlers(host));
  followVersions(host);
  keepLanes(host);

  // An agent may have rendered what this version of the project was made for.
  const podcast = podcastOf(host);
  host.joints.hear('idle', (project) => {
    adoptRender(project)
      .then((files) => files && podcast.writeStep(project, { label: 'Film taken over' }, files))
      .then((step) => step && podcast.tell(project))
      .catch((failure: unknown) => noteError(failure, 'adoptRender'));
  });

  host.joints.provide('besideCaptions', keepEpisodeCaptions);
  // An edit by hand, or a step that is taken back anywhere, says whether the episode is still as it was made.
  host.joints.hear('historyChanged', (project) => {
    if (existsSync(join(project, records.cameras))) podcast.tell(project);
  });

  const { ledger } = sessionsOf(host);
  host.joints.provide('workflowOf', async (project) => (await readWorkflow(project)).workflow);
  host.joints.hear('projectMove', async (from) => async (at) => {
    if (at !== undefined && at !== from) await ledger.follow(from, at);
  });
}
