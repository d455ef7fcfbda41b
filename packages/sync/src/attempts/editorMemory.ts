import type { Folder } from '@vantora/studio-contracts/units.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import type { BindingKey, SyncBinding } from '../records.ts';
import { asEditorOf } from './syncEvents.ts';

const mostProjects = 200;

/** Whether the person works on somebody else's project, for reports that are made where no binding is at hand. */
export function createEditorMemory() {
  let whose = '';
  const byPath = new Map<Folder, 'yes' | 'no'>();
  return {
    noteBinding({ account, backend, projectPath }: BindingKey, binding: SyncBinding | null): void {
      if (whose !== `${backend}\0${account}`) byPath.clear();
      whose = `${backend}\0${account}`;
      const path = normalize(projectPath);
      byPath.delete(path);
      byPath.set(path, asEditorOf(binding ?? {}));
      if (byPath.size > mostProjects) byPath.delete(byPath.keys().next().value!);
    },
    /** Nobody is signed in. */
    forget: () => byPath.clear(),
    asEditorNow: (project: Folder) => byPath.get(normalize(project)),
  };
}
