/** A copy of the app that sends one project and ends. Run as a process: its data folder, the project, its access. Each status that it tells is a line. */
import { dirname } from 'node:path';
import { quietHost } from './quietHost.testkit.ts';
import { createSyncEngine } from './syncEngine.ts';

const [folder, project, access] = process.argv.slice(2) as [string, string, string];
const signedIn = JSON.parse(access) as never;

const engine = createSyncEngine({
  ...quietHost(dirname(project)),
  access: async () => signedIn,
  who: () => 'ada',
  userId: () => 'ada',
  folder,
  workspaces: async () => null,
  recents: { touch: async () => undefined },
  copyHere: async (project) => project,
  tell: ({ status }) => void process.stdout.write(`${status.at}\n`),
});
process.stdout.write(`ended ${JSON.stringify(await engine.sendProject(project))}\n`);
await engine.close();
