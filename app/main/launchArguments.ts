import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** What a start of the app was given. */
export interface Launch {
  args: string[];
  /** The folder in which it was typed. */
  folder: string;
}

const projectOption = '--project=';
/** An update has opened the app again, which then comes to the front; quietly, while the person works elsewhere. */
export const afterUpdate = '--relaunched-for-update';
export const quietly = '--relaunched-quietly';

/** Folders may be called "Talk: one". */
const isPath = (arg: string) => arg.startsWith('file://') || !/^(-|[a-z][a-z\d+.-]+:\S)/i.test(arg);
const isOwnLink = (arg: string) => CHANNEL.linkSchemes.some((scheme) => arg.toLowerCase().startsWith(`${scheme}:`));

/** What a launch is asked to open: the first path, the first link of the app's own, a project by its id. */
export function readLaunch({ args, folder }: Launch): { path?: string; link?: string; projectId?: string } {
  const [named, link] = [args.find(isPath), args.find(isOwnLink)];
  const projectId = args.find((arg) => arg.startsWith(projectOption))?.slice(projectOption.length);
  return {
    ...(named && { path: resolve(folder, named.startsWith('file://') ? fileURLToPath(named) : named) }),
    ...(link && { link }),
    ...(projectId && /^\w+$/.test(projectId) && { projectId }),
  };
}

/** For the app's own restart: what it was asked to open has been opened. */
export function reopenArguments(args: readonly string[], projectId?: string): string[] {
  const isOver = (arg: string) => arg.startsWith(projectOption) || arg === afterUpdate || arg === quietly;
  const options = args.filter((arg) => !isPath(arg) && !isOwnLink(arg) && !isOver(arg));
  return projectId ? [...options, projectOption + projectId] : options;
}
