import { findWorkspaceFolder } from '@vantora/projects/workspaces/workspaceFolders.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { basename, dirname, relative, sep } from 'node:path';
import type { CaptureRefused, SyncBinding } from '../records.ts';

interface Places {
  projectsRoot: Folder;
  /** The folders of which account's site count; nothing while workspaces have none. */
  folders: { dev: boolean } | undefined;
}

/** The folder that a synced project should lie in, where that is another one. */
async function misplacement(
  { projectsRoot, folders }: Places,
  binding: SyncBinding,
): Promise<{ holder: Folder } | null> {
  const { sharedFrom, placedIn, duplicate, gettingFromCloud, projectPath, ownerSpaceId } = binding;
  if ((sharedFrom && placedIn === undefined) || duplicate || gettingFromCloud || !folders) return null;
  const home = dirname(projectsRoot);
  const [parent, way] = [dirname(projectPath), relative(home, dirname(projectPath))];
  if (way === '' || way.split(sep)[0] === '..' || parent === projectsRoot) return null;
  try {
    const holder = await findWorkspaceFolder(home, (sharedFrom && placedIn) ?? ownerSpaceId, folders.dev);
    return holder === undefined || holder === parent ? null : { holder };
  } catch (failure) {
    console.warn('[sync] the workspace folder could not be looked up:', failure);
    return null;
  }
}

/** Sending it would put one workspace's project into another. */
export async function misplacedCapture(places: Places, binding: SyncBinding): Promise<CaptureRefused | null> {
  const found = await misplacement(places, binding);
  if (!found) return null;
  const named = basename(found.holder).replace(/(?: \d+)?--[\w-]+(?:\.dev)?$/, '');
  const workspace = binding.sharedFrom ? named : (binding.owner?.name ?? named);
  return { at: 'problems', problems: [{ path: '', problem: 'misplaced', ...(workspace && { workspace }) }] };
}
