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
  const options = args.filter((arg) => !isPath(arg) && !isOwnLink(arg) && !arg.startsWith(projectOption));
  return projectId ? [...options, projectOption + projectId] : options;
}
