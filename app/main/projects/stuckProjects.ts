import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

interface Stuck {
  path: Folder;
  name: string;
  /** Names the folder also when it has been renamed or moved since. */
  identity?: string | undefined;
  /** The person has been told. */
  told?: boolean;
}

/**
 * Remembers the project with which the app's page stopped answering, also when the app had to be ended for it: a film
 * that holds up the page must not do so at every launch.
 */
export function createStuckProjects(file: string, shell: Pick<Shell, 'windows' | 'dialogs'>) {
  const watched = new WeakSet<AppWindow>();
  const shown = new Map<string, Stuck>();

  const read = async () => (await readJsonOr(file, null).catch(() => null)) as Stuck | null;
  const write = (stuck: Stuck | null) =>
    writeJson(file, stuck).catch((failure: unknown) => noteError(failure, 'stuckProjects'));

  return {
    read,

    /** From now on the window's page shows this project, or none. */
    show(windowId: string, project?: Stuck): void {
      if (project) shown.set(windowId, { path: project.path, name: project.name });
      else shown.delete(windowId);
      const window = shell.windows.all().find(({ id }) => id === windowId);
      if (!window || watched.has(window)) return;
      watched.add(window);
      const note = async () => {
        const stuck = shown.get(windowId);
        if (!stuck) return;
        const identity = await folderIdentity(stuck.path).catch(() => undefined);
        await write({ ...stuck, identity });
      };
      window.on('hung', () => void note());
      window.on('crashed', () => void note());
      window.on('answering', () => void write(null));
    },

    /** Whether the preview stays off this time. */
    async asksToPause({ path, name }: Stuck, windowId: string | undefined): Promise<boolean> {
      const stuck = await read();
      const isSame =
        stuck?.identity === undefined ? stuck?.path === path : stuck.identity === (await folderIdentity(path));
      if (!isSame) return false;
      if (windowId === undefined) return true;
      const window = shell.windows.all().find(({ id }) => id === windowId);
      const { button } = await inDialog(() =>
        shell.dialogs.message({
          kind: 'warning',
          message: `${name} stopped responding last time.`,
          detail: 'Open without the preview to undo the change or ask your agent to fix it.',
          buttons: ['Open without preview', 'Open anyway'],
          cancel: 0,
          ...(window && { window }),
        }),
      );
      if (button === 1) await write(null);
      return button !== 1;
    },

    async dismissNotice(): Promise<void> {
      const stuck = await read();
      if (stuck) await write({ ...stuck, told: true });
    },
  };
}
