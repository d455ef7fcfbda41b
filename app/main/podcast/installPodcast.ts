import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { podcastOf } from './podcastService.ts';

/** Talks with several cameras, and the person's own footage. A line for each table of the bridge's area. */
export function installPodcast(host: Host): void {
  host.handlers.add(buildSessionHandlers(host));
}

function buildSessionHandlers(host: Host): Pick<Handlers<typeof podcastSessionBridge>, 'podcast:cancel'> {
  const { runs } = podcastOf(host);
  const { open } = projectsOf(host);
  return {
    async 'podcast:cancel'(_event, project) {
      runs.cancel(await open.check(project));
    },
  };
}
