import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { randomUUID } from 'node:crypto';
import type { ServedProject } from '../routes/parts.ts';

/** Folders that are no projects, and are served like one for somebody to look at. Nobody changes them. */
export function createShownFolders() {
  const shown = new Map<string, Folder>();
  return {
    find(id: string): ServedProject | undefined {
      const dir = shown.get(id);
      return dir === undefined ? undefined : { id, dir };
    },
    has: (folder: Folder): boolean => [...shown.values()].includes(folder),
    /** Answers the id under which it is served. */
    show(folder: Folder): string {
      const id = [...shown].find(([, one]) => one === folder)?.[0] ?? `shown-${randomUUID()}`;
      shown.set(id, folder);
      return id;
    },
    /** With all that is shown below it. */
    hide(folder: Folder): void {
      for (const [id, one] of shown) if (isWithin(folder, one)) shown.delete(id);
    },
  };
}
