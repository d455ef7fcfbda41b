import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../start/host.ts';
import { buildImportHandlers } from './importHandlers.ts';
import { mediaOf } from './mediaService.ts';
import { installUploadRoute } from './uploadRoute.ts';

/** What films are made of: how it comes in, where it lies, and what becomes of it when it is gone. */
export function installMedia(host: Host): void {
  const parts = { projects: projectsOf(host), media: mediaOf(host) };
  host.handlers.add(buildImportHandlers(parts));
  host.server.slot('mediaGuards', (routes) => installUploadRoute(routes, parts));
}
