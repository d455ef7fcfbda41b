import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { neighbour } from '../composer/neighbours.ts';
import { flagOn } from '../frame/flags.ts';

/** What a press on a file of the board does: null, nothing. Undefined for all other files. */
export function storyboardPress(project: Folder, path: ProjectPath): (() => void) | null | undefined {
  const board = neighbour('storyboard');
  if (!board?.handles(path)) return undefined;
  return flagOn('desktop-storyboard-off') ? null : () => board.open(project, path);
}

export function offerStoryboard(project: Folder): void {
  neighbour('storyboard')
    ?.offer?.(project)
    .catch((failure: unknown) => console.warn('[storyboard offer]', failure));
}
