/*
 * Builds the service behind exports and holds what its parts share: the line of renders, the
 * export folder, the recording browser, the kept cloud films and the listeners for ended exports.
 * An order enters through `renders.start`; changes of the line come back through `publish`, and
 * its end goes to the listeners in the order they were added. Parts that need the account or other
 * areas ask for them at the time of the call, so these may answer later than the service is built.
 * The cloud collector is loaded on first use.
 */
import { createFolderReads } from '@vantora/projects/list/folderReads.ts';
import type { CloudCollector } from '@vantora/exports/collectClouds.ts';
import { createKeptClouds } from '@vantora/exports/keptClouds.ts';
import { createExportFolder, pathInside } from '@vantora/exports/exportFolder.ts';
import { createPlaceInChild } from '@vantora/exports/placeInChild.ts';
import { createReadyRenderer } from '@vantora/exports/readyRenderer.ts';
import { createRenders, type RenderEnd } from '@vantora/exports/renders.ts';
import { createWorkFolders } from '@vantora/exports/workFolders.ts';
import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { hardCutCopy } from '@vantora/studio-server/files/hardCutCopy.ts';
import { noteRenderOutput } from '@vantora/studio-server/files/renderOutputs.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { createCloudAccess } from './cloudAccess.ts';
import { createFilmPreparation } from './prepareFilm.ts';
import { createRecordingBrowser } from './recordingBrowser.ts';
import { APP_VERSION, vantoraCli } from '../vantoraCli.ts';

type ServiceHost = Pick<Host, 'joints' | 'log' | 'paths' | 'cleanup' | 'emit' | 'server' | 'shell'>;

const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url));

function createRenderService(host: ServiceHost, env = process.env) {
  const { emit, joints, log, paths, shell } = host;
  const studio = studioOf(host);
  const folder = createExportFolder(join(paths.data, 'export-folder.json'), env);
  const workFolders = createWorkFolders(join(paths.data, 'exports-under-way.json'));
  const endHearers: ((end: RenderEnd) => void)[] = [];
  const account = () => joints.ask('account');
  const browser = createRecordingBrowser(host);
  /** By project, the last film that an agent has exported. */
  const agentVideos = new Map<string, { at: Epoch; fingerprint: string }>();
  // Kept in memory alone, so a restart forgets it. An end without a fingerprint is passed over,
  // since it could not be compared with the project later.
  endHearers.push(({ job: { options }, fingerprint }) => {
    if (options.entry === 'mcp' && fingerprint)
      agentVideos.set(pathKey(options.project.dir), { at: Date.now(), fingerprint });
  });
  let told: Folder[] = [];
  let sleepy: (() => void) | undefined;

  function publish(line: RenderEntry[]) {
    const projects = [...new Set(line.map(({ projectPath }) => projectPath))];
    // Projects from the last round are told as well, or one whose last export has left would go on
    // showing it. If the line goes from A and B to B, A is sent an empty line with `others` at 1.
    for (const projectPath of new Set([...projects, ...told])) emit('renders:line', linesOf(projectPath, line));
    told = projects;
    // One hold on sleep covers the whole line: it is taken with the first entry, not taken again
    // while entries remain, and let go when the line is empty.
    if (line.length > 0) sleepy ??= shell.desktop.keepAwake('Exporting a film');
    else {
      sleepy?.();
      sleepy = undefined;
    }
  }

  const linesOf = (projectPath: Folder, all: RenderEntry[]) => {
    const line = all.filter((entry) => entry.projectPath === projectPath);
    return { projectPath, line, others: all.length - line.length };
  };

  const tool = (args: string[]) => vantoraCli(host, args);
  const keptClouds = createKeptClouds(join(paths.data, 'cloud-renders.json'));
  let collector: Promise<CloudCollector> | undefined;
  // The promise itself is kept, so callers that come while the module loads share one collector.
  // `renders` is declared further down, which works because `start` is not called before then.
  const clouds = () =>
    (collector ??= import('@vantora/exports/collectClouds.ts').then(({ createCloudCollector }) =>
      createCloudCollector({
        keptClouds,
        payer: () => (account() ? payingOf(host).payer : undefined),
        start: (order) => renders.start(order),
      }),
    ));
  // An export that collects a kept cloud film gives its key back however it ended.
  endHearers.push(({ job: { collects } }) => collects && keptClouds.release(collects.key));
  const ready = createReadyRenderer({ tool, signatureOf: studio.signatureOf });
  const filming = { tool, browserReady: (signal: AbortSignal) => browser.wait('render', signal) };
  const renders = createRenders({
    ...filming,
    takeReady: ready.take,
    exportFolder: folder.ready,
    workFolders,
    placeFile: createPlaceInChild(beside('placeFile.process.mjs')),
    signatureOf: (project) => studio.signatureOf(project),
    standIn: ({ project, composition, fps }) => hardCutCopy({ dir: project.dir, composition, fps }),
    ...createFilmPreparation({ ...studio, log }),
    browserFacts: (isAwaited) => browser.facts(isAwaited),
    flattenCameras: () => joints.ask('flattenCameras'),
    keptClouds,
    cloudAccess: createCloudAccess(host, keptClouds),
    fetchCloudFilm: async (...film) => (await clouds()).fetchFilm(...film),
    isReceived: async (project) => Boolean((await studio.received.roots(project)).received),
    // Finds the project's jobs that overlap the given time, both ends included. From 15 to 30, a
    // job that ran from 10 to 20 counts and one that ended at 14 does not. One without an end
    // counts as still running, and one that has not started is left out.
    runsBetween: (project, from, to) =>
      (joints.ask('jobs')?.all() ?? [])
        .filter(
          ({ projectPath, ranAt, endedAt = Infinity }) =>
            projectPath === project && ranAt && ranAt <= to && endedAt >= from,
        )
        .map(({ id, status, changedFiles = [] }) => ({ id, status, files: changedFiles })),
    // Without an answer from the joint, the words may not be told.
    mayTellWords: () => joints.ask('mayTellWords')?.() ?? false,
    async beforeSave(project, file) {
      // A film saved outside the project gives no path here and is not noted.
      const path = pathInside(project, file);
      if (path) await noteRenderOutput(project, path);
    },
    version: APP_VERSION,
    diagnosticsFolder: join(paths.data, 'export-logs'),
    publish,
    // The list is read when an export ends, so listeners added through `onEnd` after this point
    // are called too.
    onEnd: (end) => endHearers.forEach((hear) => hear(end)),
  });

  return {
    ...{ filming, renders, keptClouds },
    /** Goes on with what the cloud has rendered while the app was closed. */
    async collectClouds(): Promise<void> {
      // The payer and the kept films are looked at first, so with nothing to collect the collector
      // is not loaded.
      if (account()?.payer() && (await keptClouds.all()).length > 0) await (await clouds()).collect();
    },
    ready,
    folder,
    workFolders,
    browser,
    reads: createFolderReads(),
    media: studio.media,
    offersCloud: async () => (await account()?.offersCloudExport()) ?? false,
    /** Whether an agent has exported the project as it is now, at that time or later. */
    async hasAgentVideoSince(project: Folder, since: Epoch): Promise<boolean> {
      // An edit after the export changes the signature and makes the answer false, even when the
      // time fits. The signature is worked out last, once the cheaper checks have passed.
      const last = agentVideos.get(pathKey(project));
      return last !== undefined && last.at >= since && last.fingerprint === (await studio.signatureOf(project));
    },
    /** What the person has changed in the export panel, for as long as the app runs. */
    picks: new Map<Folder, Partial<ExportChoices>>(),
    linesOf: (project: Folder) => linesOf(project, renders.entries()),
    onEnd: (hear: (end: RenderEnd) => void) => void endHearers.push(hear),
  };
}

export type RenderService = ReturnType<typeof createRenderService>;

/**
 * Other areas take the service from here instead of building one: the line, the picks and the
 * listeners live inside it, and a second service would have its own.
 */
export const rendersOf = oncePerApp(createRenderService);
