import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { neighbour } from '../composer/neighbours.ts';
import { flagOn } from '../frame/flags.ts';

declare module '../frame/hosts/hosts.ts' {
  interface ChatHost {
    storyboard: {
      /** Whether the board shows this file. */
      handles: (path: ProjectPath) => boolean;
      open: (project: Folder, path: ProjectPath) => void;
      /** For a project in which nothing was asked yet. */
      offer: (project: Folder) => Promise<void>;
    };
  }
}

/** What a press on a file of the board does: null, nothing. Undefined for all other files. */
export function storyboardPress(project: Folder, path: ProjectPath): (() => void) | null | undefined {
  const board = neighbour('storyboard');
  if (!board?.handles(path)) return undefined;
  return flagOn('desktop-storyboard-off') ? null : () => board.open(project, path);
}

export function offerStoryboard(project: Folder): void {
  neighbour('storyboard')
    ?.offer(project)
    .catch((failure: unknown) => console.warn('[storyboard offer]', failure));
}
