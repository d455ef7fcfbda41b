import type { Folder } from '@vantora/studio-contracts/units.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import type { PathKeyed } from '../../frame/project/renames.ts';
import type { ListedAs } from './projectActions.ts';

const marks: Record<ListedAs, string> = { row: 'data-session-row', tile: 'data-session-tile' };
const places = ['row', 'tile'] as const;

/** A project's folder follows its name, at once or a while later, and its row is another one then. */
const moved = new Map<Folder, Folder>();
/** What was given the focus last. */
let last: { as: ListedAs; path: Folder } | undefined;

export function focusListed(as: ListedAs, path: Folder): void {
  last = { as, path: moved.get(path) ?? path };
  const selector = `[${marks[as]}="${CSS.escape(last.path)}"]`;
  requestAnimationFrame(() => document.querySelector<HTMLElement>(selector)?.focus());
}

/** Who was on a project stays there. */
export const listedFocusByPath: PathKeyed = {
  move(from, { path }) {
    if (from === path) return;
    moved.set(from, path);
    moved.delete(path);
    const now = document.activeElement;
    const isLost = now === document.body && last?.path === from;
    const as = isLost ? last!.as : places.find((one) => now?.getAttribute(marks[one]) === from);
    if (as) void refreshProjects().then(() => focusListed(as, path));
  },
};
