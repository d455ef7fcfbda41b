/*
 * Gathers the shared parts once, namely the host's emit, the projects, the studio, and the engine
 * and models from picturesOf, and hands them to four builders whose handlers are added to the
 * host.
 */
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildClickHandlers } from './clickHandlers.ts';
import { buildClipHandlers } from './clipHandlers.ts';
import { buildCommitHandlers } from './commitHandlers.ts';
import { picturesOf } from './pictureService.ts';
import { buildSelectionHandlers } from './selectionHandlers.ts';

/** Things are cut out of pictures and recordings, or taken off them, on this computer. */
export function installPictures(host: Host): void {
  const { emit, handlers } = host;
  const parts = { emit, projects: projectsOf(host), studio: studioOf(host), ...picturesOf(host) };
  handlers.add(buildSelectionHandlers(parts));
  handlers.add(buildCommitHandlers(parts));
  handlers.add(buildClipHandlers(parts));
  // Only the click handlers get a way to start an agent, so it stays out of the shared parts.
  handlers.add(buildClickHandlers({ ...parts, startAgent: agentsOf(host).fast.start }));
}
