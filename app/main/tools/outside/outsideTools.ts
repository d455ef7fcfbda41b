/*
 * Gathers the tools for outside programs from the app's services and fits them to callers that
 * have no project of their own. Tools that need no project are offered as they are; the others are
 * wrapped twice, by `atWork` to count as work in the film and by `forAnyProject` to find the film
 * through `find`. One `outside` record is shared by the file tools and `atWork`, so writes and the
 * calls around them meet in the same place. The list of families is built once, and `tools` asks
 * for the present offer at each call.
 */
import { offerOf } from '@vantora/tools/offer.ts';
import { forAnyProject, type Tool, type ToolFamily } from '@vantora/tools/tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { buildGuideTools } from '@vantora/tools/outside/guideTools.ts';
import { createOutsideRuns } from '@vantora/tools/outside/outsideRuns.ts';
import { mediaOf } from '../../media/mediaService.ts';
import { projectsOf } from '../../projects/projectService.ts';
import { rendersOf } from '../../exports/renderService.ts';
import type { Host } from '../../host.ts';
import type { ToolParts } from '../toolParts.ts';
import { commentsOf } from '../../comments/commentService.ts';
import { buildAgentTools } from '@vantora/tools/outside/agentTools.ts';
import { buildCommentTools } from '@vantora/tools/outside/commentTools.ts';
import { buildMediaTools } from './mediaTools.ts';
import { buildPlaceTools } from '@vantora/tools/outside/placeTools.ts';
import { buildProjectTools } from '@vantora/tools/outside/projectTools.ts';
import { buildStyleReader } from '@vantora/tools/families/styleTools.ts';
import { buildRenderTools } from '@vantora/tools/outside/renderTools.ts';

/** What programs of the person's own choice may do. `shared` are the tools that running agents have as well. */
export function buildOutsideTools(host: Host, parts: ToolParts, shared: readonly ToolFamily[]) {
  const { emit, links, mainWindow, paths, server, shell } = host;
  const { films } = parts;
  const projects = projectsOf(host);
  const { list } = mediaOf(host);
  const linkTo = (dir: Folder, at = 0) => links.toProject(projects.open.register(dir), at);

  // Wrapped tools and the route's resources both come through here, so an unknown id gets the same
  // refusal everywhere, with a hint where to find the right ones.
  async function find(projectId: string): Promise<Folder> {
    const project = await projects.open.byId(projectId);
    if (!project) throw new Refusal(`No project with id ${JSON.stringify(projectId)}. projects.list has the ids.`);
    return project.dir;
  }
  async function show(project: Folder, at: number) {
    // The second is cut to a whole number and kept from going below zero: 12.7 becomes 12 and -3
    // becomes 0.
    const address = `${server.baseUrl}?host=1&project=${projectIdOf(project)}&t=${Math.max(0, Math.floor(at))}`;
    // The window must be up before it is told where to go. Where there are no windows, or it does
    // not show, the caller still gets the browser link.
    if (shell.can('windows') && (await mainWindow.show())) emit('ui:navigate', address);
    return { browserUrl: linkTo(project, at) };
  }

  const comments = commentsOf(host);
  const outside = createOutsideRuns(parts.runs.table);
  // Registered with the host's cleanup so that work still open is ended with the host.
  host.cleanup.add(outside.endAll);
  const files = buildProjectTools(projects, films, outside);
  const work = buildAgentTools(parts.runs, linkTo);
  const renders = buildRenderTools(rendersOf(host), async (project) => projects.describe(project));
  const guide = buildGuideTools(join(paths.resources, 'skills'));
  const anywhere = [files.anywhere, work.anywhere, renders.anywhere, guide, buildStyleReader(parts.styles)];
  const inProject = [
    files.inProject,
    ...shared,
    buildMediaTools({ media: mediaOf(host), list, shell, projects: () => projects.home.list() }),
    buildCommentTools(comments, linkTo),
    work.inProject,
    renders.inProject,
    buildPlaceTools(films, show),
  ];
  // The spread comes first so that the two fields after it win. A text written for outside
  // programs is preferred over the one for the app's own agents.
  const atWork = (tool: Tool): Tool => ({
    ...tool,
    teaches: tool.teachesOutside ?? tool.teaches,
    use: (input, call) => outside.during(call.project, call.caller ?? 'another app', () => tool.use(input, call)),
  });
  const families: ToolFamily[] = [
    ...anywhere,
    ...inProject.map((family) => ({
      ...family,
      tools: family.tools.map((tool) => forAnyProject(atWork(tool), find)),
    })),
  ];
  return {
    /** What there is just now. */
    tools: async () => (await offerOf(families, { project: '' })).tools,
    ...{ list, find, comments, recent: () => projects.home.list() },
  };
}

/**
 * Derived from the builder, so a field added to its answer reaches the route without a second
 * declaration.
 */
export type OutsideTools = ReturnType<typeof buildOutsideTools>;
