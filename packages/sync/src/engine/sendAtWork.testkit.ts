/** A copy of the app that sends one project and ends. Run as a process: its data folder, the project, its access. Each status that it tells is a line. */
import { basename, dirname } from 'node:path';
import { createSyncEngine } from './syncEngine.ts';

const [folder, project, access] = process.argv.slice(2) as [string, string, string];
const signedIn = JSON.parse(access) as never;

const engine = createSyncEngine({
  access: async () => signedIn,
  who: () => 'ada',
  userId: () => 'ada',
  folder,
  projectsRoot: () => dirname(project),
  workspaces: async () => null,
  workspaceFolders: () => undefined,
  madeIn: async () => undefined,
  titleOf: async () => basename(project),
  posterOf: async () => undefined,
  isAgentAt: () => false,
  placeForNew: async () => ({ folder: dirname(project) }),
  recents: { touch: async () => undefined },
  becomeOwn: async () => undefined,
  noteInstalled: async () => undefined,
  noteReceived: async () => undefined,
  asOneStep: (_project, _paths, work) => work(),
  showFolder: basename,
  hideFolder: () => undefined,
  hasJobEnded: () => true,
  copyHere: async (project) => project,
  tell: ({ status }) => void process.stdout.write(`${status.at}\n`),
});
process.stdout.write(`ended ${JSON.stringify(await engine.sendProject(project))}\n`);
await engine.close();
