import { sweepStaleStaging } from '@vantora/agent-runtime/projects/staging.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../start/host.ts';
import { buildHomeHandlers } from './homeHandlers.ts';
import { projectsOf } from './projectService.ts';

export function installProjects(host: Host): void {
  const projects = projectsOf(host);
  host.handlers.add(buildHomeHandlers(projects, host));
  host.server.knowProjects(async (id) => (await projects.open.byId(id))?.dir);
  sweepStaleStaging(projects.folder.path).catch((failure: unknown) => noteError(failure, 'staging'));
}
