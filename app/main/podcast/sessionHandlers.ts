import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { podcastOf } from './podcastService.ts';

type Session = Pick<Handlers<typeof podcastSessionBridge>, 'podcast:cancel' | 'podcast:status'>;

export function buildSessionHandlers(host: Host): Session {
  const podcast = podcastOf(host);
  const { open } = projectsOf(host);
  return {
    'podcast:cancel': async (_event, project) => podcast.cancel(await open.check(project)),
    async 'podcast:status'(_event, path) {
      const project = await open.check(path).catch(() => undefined);
      return project === undefined ? null : podcast.status(project);
    },
  };
}
