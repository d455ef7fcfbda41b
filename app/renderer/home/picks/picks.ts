import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../../frame/project/renames.ts';

interface Picks {
  picked: readonly Folder[];
  /** Where the next range begins. */
  anchor: Folder | null;
}

const none: Picks = { picked: [], anchor: null };

/** The projects that the person has ticked, to do something with all of them. */
export const usePicks = create<Picks>(() => none);

export const clearPicks = () => usePicks.setState(none);

/** `order`: the paths as they are listed. `extend` picks all from the last pick to this one. */
export function togglePick(path: Folder, order: readonly Folder[], extend: boolean): void {
  usePicks.setState(({ anchor, picked }) => {
    const from = anchor === null ? -1 : order.indexOf(anchor);
    if (extend && from >= 0) {
      const [first, last] = [from, order.indexOf(path)].toSorted((one, other) => one - other);
      return { anchor, picked: [...new Set([...picked, ...order.slice(first, last! + 1)])] };
    }
    const isPicked = picked.includes(path);
    return { anchor: path, picked: isPicked ? picked.filter((one) => one !== path) : [...picked, path] };
  });
}

/** Picks go along when a project's folder moves. */
export const picksByPath: PathKeyed = {
  move: (from, { path }) =>
    usePicks.setState(({ picked }) => ({ picked: picked.map((one) => (one === from ? path : one)) })),
  free: (path) => usePicks.setState(({ picked }) => ({ picked: picked.filter((one) => one !== path) })),
};
