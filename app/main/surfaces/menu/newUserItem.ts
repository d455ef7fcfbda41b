/*
 * Makes one menu item that starts the app again with other folders, passed through environment
 * variables. In an ordinary launch it leads to fresh temporary folders and carries the real ones
 * along as JSON; in a new user's launch it leads back to them.
 */
import type { MenuItem } from '@vantora/shell/types.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Host } from '../../host.ts';
import { reopen } from '../../reopen.ts';

/** In a new user's launch: the folders of the real one. */
const realFolders = 'VANTORA_REAL_FOLDERS';

export const isNewUser = (env = process.env) => Boolean(env[realFolders]);

/** For the makers: the app as it is on a first day, in folders of its own. The item is hidden until their tools are shown. */
export function newUserItem(host: Pick<Host, 'paths' | 'quit' | 'shell' | 'tellFailure'>, env = process.env): MenuItem {
  const { paths, quit, shell, tellFailure } = host;
  const real = env[realFolders];
  let isStarting = false;

  async function agrees() {
    const detail = 'Vantora opens again without your projects, settings and account. They stay as they are.';
    const question = { message: 'Start as a new user?', detail, buttons: ['Start', 'Cancel'] };
    // Button 0 is Start, so only that answer agrees.
    return (await inDialog(() => shell.dialogs.message({ kind: 'question', ...question }))).button === 0;
  }

  async function foldersOfNext(): Promise<NodeJS.ProcessEnv> {
    // The order of the spreads matters: the variables are cleared first and the kept ones laid
    // over them. JSON leaves out undefined values, so a projects root that was never set stays
    // cleared and does not keep the temporary one.
    if (real) return { [realFolders]: undefined, VANTORA_PROJECTS_ROOT: undefined, ...(JSON.parse(real) as object) };
    const home = await mkdtemp(join(tmpdir(), 'vantora-new-user-'));
    const own = { VANTORA_DESKTOP_DATA: paths.data, VANTORA_PROJECTS_ROOT: env.VANTORA_PROJECTS_ROOT };
    const fresh = { VANTORA_DESKTOP_DATA: join(home, 'data'), VANTORA_PROJECTS_ROOT: join(home, 'projects') };
    return { [realFolders]: JSON.stringify(own), ...fresh };
  }

  async function start() {
    // The way back needs no question.
    if (!real && !(await agrees())) return;
    const next = { ...env, ...(await foldersOfNext()) };
    // Permission to quit comes before the reopening, so that a refusal does not leave two apps
    // running.
    if (!(await quit.mayQuit({ grace: false }))) return;
    await reopen(next);
    await quit.now();
  }

  function pick() {
    // A second click during the question or the restart is ignored. The mark is cleared at the end
    // whatever happened, so the item works again after Cancel or a failure.
    if (isStarting) return;
    isStarting = true;
    void start()
      .catch((error: unknown) => tellFailure('Vantora could not open again', 'Try again.', { error, place: 'newUser' }))
      .finally(() => (isStarting = false));
  }

  return real
    ? { id: 'back-to-account', label: 'Back to my account', visible: false, pick }
    : { id: 'start-as-new-user', label: 'Start as a new user…', visible: false, pick };
}
