/*
 * Assembles the export queue of the app with its folders, tools and listeners, and keeps one such
 * service per `paths` object. The queue reports every change through `publish`, which splits the
 * line by project, emits it to the pages and keeps the computer awake while anything is in it.
 * Finished exports go to those registered with `onEnd`. Other concerns add their part later
 * through `bind`.
 */
import { createFolderReads } from '@vantora/agent-runtime/home/folderReads.ts';
import { createExportFolder } from '@vantora/agent-runtime/render/exportFolder.ts';
import { createPlaceInChild } from '@vantora/agent-runtime/render/placeInChild.ts';
import type { RenderParts } from '@vantora/agent-runtime/render/renderJob.ts';
import { createRenders, type RenderEnd } from '@vantora/agent-runtime/render/renders.ts';
import { createWorkFolders } from '@vantora/agent-runtime/render/workFolders.ts';
import type { ExportChoices } from '@vantora/studio-contracts/render/exportChoices.ts';
import type { RenderEntry } from '@vantora/studio-contracts/render/renderRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { hardCutCopy } from '@vantora/studio-server/files/hardCutCopy.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Host } from '../start/host.ts';
import { studioOf } from '../studio/studioService.ts';
import { vantoraCli } from './vantoraCli.ts';

type ServiceHost = Pick<Host, 'log' | 'paths' | 'cleanup' | 'emit' | 'server' | 'shell'>;

const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url));

function createRenderService(host: ServiceHost, env: NodeJS.ProcessEnv) {
  const { emit, paths, shell } = host;
  const studio = studioOf(host);
  const folder = createExportFolder(join(paths.data, 'export-folder.json'), env);
  const workFolders = createWorkFolders(join(paths.data, 'exports-under-way.json'));
  const endHearers: ((end: RenderEnd) => void)[] = [];
  // Does nothing until `bind` replaces it, so an export can run before any concern has been bound.
  const neighbours: Pick<RenderParts, 'preparePages'> = { preparePages: async () => {} };
  let told: Folder[] = [];
  let sleepy: (() => void) | undefined;

  function publish(line: RenderEntry[]) {
    const projects = [...new Set(line.map(({ projectPath }) => projectPath))];
    // Projects told last time are included so that one whose last export has left the line hears
    // of its empty line. With A and B told before and just B left, A gets no entries and B's count
    // as `others`.
    for (const projectPath of new Set([...projects, ...told])) emit('renders:line', linesOf(projectPath, line));
    told = projects;
    // `??=` takes one hold for the whole run of exports; taking another would lose the function
    // that releases the first.
    if (line.length > 0) sleepy ??= shell.desktop.keepAwake('Exporting a film');
    else {
      sleepy?.();
      // Cleared so that the next export takes a new hold.
      sleepy = undefined;
    }
  }

  const linesOf = (projectPath: Folder, all: RenderEntry[]) => {
    const line = all.filter((entry) => entry.projectPath === projectPath);
    return { projectPath, line, others: all.length - line.length };
  };

  const renders = createRenders({
    tool: (args) => vantoraCli(host, args),
    exportFolder: folder.ready,
    workFolders,
    placeFile: createPlaceInChild(beside('placeFile.process.mjs')),
    signatureOf: (project) => studio.signatureOf(project),
    // Looked up at each call; passing the function itself would fix the empty one in place and
    // ignore a later `bind`.
    preparePages: (project, signal) => neighbours.preparePages(project, signal),
    standIn: ({ project, composition, fps }) => hardCutCopy({ dir: project.dir, composition, fps }),
    diagnosticsFolder: join(paths.data, 'export-logs'),
    publish,
    onEnd: (end) => endHearers.forEach((hear) => hear(end)),
  });

  return {
    renders,
    folder,
    workFolders,
    reads: createFolderReads(),
    /** What the person has changed in the export panel, for as long as the app runs. */
    picks: new Map<Folder, Partial<ExportChoices>>(),
    linesOf: (project: Folder) => linesOf(project, renders.entries()),
    onEnd: (hear: (end: RenderEnd) => void) => void endHearers.push(hear),
    bind: (parts: Partial<typeof neighbours>) => void Object.assign(neighbours, parts),
  };
}

export type RenderService = ReturnType<typeof createRenderService>;

/**
 * Keyed by `paths` and not by the host, so different host objects share a service as long as they
 * carry the same `paths` object.
 */
const services = new WeakMap<Host['paths'], RenderService>();

/** One for each copy of the app, made when first asked for: concerns install in an order of their own. */
export function rendersOf(host: ServiceHost, env = process.env): RenderService {
  // `env` counts in the call that creates the service; later calls get the existing one, whatever
  // they pass.
  const service = services.get(host.paths) ?? createRenderService(host, env);
  services.set(host.paths, service);
  return service;
}
