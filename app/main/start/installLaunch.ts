import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import { isVantoraProject, namesIn } from '@vantora/agent-runtime/projects/projectFolder.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { projectsOf } from '../projects/projectService.ts';
import type { Host, Launch } from './host.ts';

/** A page belongs to the project that it lies in; another folder may hold several. */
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

/** The first path among the arguments; everything else is an option or a link. */
function pathIn({ args, folder }: Launch): string | undefined {
  const named = args.find((arg) => arg.startsWith('file://') || !/^(-|[a-z][a-z\d+.-]+:)/i.test(arg));
  if (!named) return undefined;
  return resolve(folder, named.startsWith('file://') ? fileURLToPath(named) : named);
}

/** A folder or film that the app is started with becomes one of the person's projects, and is shown. */
export function installLaunch(host: Host): void {
  const { imports, recents } = projectsOf(host);
  host.onLaunch(async (launch) => {
    const named = pathIn(launch);
    if (!named) return undefined;
    const folder = await projectFolder(named);
    const known = await recents.find(folder);
    if (known) return pageOf(known.path);
    const { imported, skipped } = await imports.importFolder(folder);
    if (imported.length) host.emit('projects:changed', null);
    const path = imported[0]?.path ?? skipped.find((one) => one.path)?.path;
    if (!path) throw new Refusal(skipped[0]?.reason ?? `No project was found in ${folder}.`);
    return pageOf(path);
  });
}

const pageOf = (project: string) => `/?project=${projectIdOf(project)}`;
