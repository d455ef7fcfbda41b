import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import { isVantoraProject, namesIn } from '@vantora/agent-runtime/projects/projectFolder.ts';
import type { launchBridge } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from './host.ts';
import { readLaunch } from './launchArguments.ts';
import { claimLinks } from './linkScheme.ts';
import { markRun, sweepHalfWritten } from './runMarker.ts';

/** A page belongs to the project that it lies in. */
async function projectFolder(path: string): Promise<string> {
  const facts = await stat(path).catch(() => undefined);
  if (!facts) throw new Refusal(`${path} is not there.`);
  if (facts.isDirectory()) return path;
  if (!/\.html?$/i.test(path)) {
    throw new Refusal(
      `${basename(path)} is no film of Vantora. Open a project’s folder, or drop the file into a project.`,
    );
  }
  for (let folder = dirname(path); folder !== dirname(folder); folder = dirname(folder)) {
    if (isVantoraProject(await namesIn(folder))) return folder;
  }
  return dirname(path);
}

/** A folder or film that the app is started with becomes one of the person's projects, and is shown. */
export async function installLaunch(host: Host): Promise<void> {
  const { handlers, mainWindow, paths, quit, shell } = host;
  const { imports } = projectsOf(host);
  const run = await markRun(join(paths.data, 'running.json'));
  quit.step('shell', 'run marker', run.end);
  if (run.wasCutOff) sweepHalfWritten(paths.data).catch((failure: unknown) => noteError(failure, 'sweepHalfWritten'));
  const graphicsFile = join(paths.data, 'graphics.json');

  /** Told once, until it has worked again in between. */
  async function lostGraphics(): Promise<boolean> {
    const off = /^(disabled|unavailable)/.test((await shell.windows.graphics()).gpu_compositing ?? '');
    const before = await readJsonOr(graphicsFile, { off: false }).catch(() => undefined);
    if (isDeepStrictEqual(before, { off })) return false;
    await writeJson(graphicsFile, { off });
    return off;
  }
  handlers.add({
    'launch:notices': async () => ({
      closedUnexpectedly: run.wasCutOff,
      graphicsOff: await lostGraphics(),
      runtimeMissing: false,
    }),
  } satisfies Handlers<typeof launchBridge>);

  const { APPIMAGE: appImage } = process.env;
  if (paths.packaged && appImage) {
    const claim = () => claimLinks(appImage, process.env);
    void mainWindow.opened.then(claim).catch((failure: unknown) => noteError(failure, 'claimLinks'));
  }

  host.onLaunch(async (launch) => {
    const { path: named, projectId } = readLaunch(launch);
    if (!named) return projectId && `/?project=${projectId}`;
    const path = await imports.homePathOf(await projectFolder(named));
    host.emit('projects:changed', { path });
    return pageOf(path);
  });
}

const pageOf = (project: string) => `/?project=${projectIdOf(project)}`;
