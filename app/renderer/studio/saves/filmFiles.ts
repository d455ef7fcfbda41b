import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** A page and all scenes that it mounts, at any depth. One that cannot be read is none of them. */
export async function filesOfFilm(
  page: ProjectPath,
  read: (path: ProjectPath) => Promise<string>,
): Promise<Set<ProjectPath>> {
  const bare = (path: string) => path.replace(/^\.?\//, '');
  const scenes = await sceneFiles(await read(page), (path) => read(bare(path)), {}, Infinity);
  return new Set([page, ...Object.keys(scenes).map(bare)]);
}

/** How a page names a file of the project. */
export function addressFrom(page: ProjectPath, path: ProjectPath): string {
  return '../'.repeat(page.split('/').length - 1) + path.split('/').map(encodeURIComponent).join('/');
}

/** The file that a page's address means; the address itself where that is none of the project. */
export function pathFrom(page: ProjectPath, address: string): string {
  const base = new URL(page, 'https://project.invalid/');
  const whole = URL.canParse(address, base) ? new URL(address, base) : undefined;
  try {
    return whole?.origin === base.origin ? decodeURIComponent(whole.pathname.slice(1)) : address;
  } catch {
    return address;
  }
}
