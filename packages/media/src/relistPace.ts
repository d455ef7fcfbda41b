import { createRecentlyUsed } from '@vantora/studio-server/media/recentlyUsed.ts';

export const relistMs = 30_000;

/** True at most once in `relistMs` for one key. */
export function createRelistPace() {
  const lastAt = createRecentlyUsed<number>({ count: 2000 });
  return function relistDue(key: string, now = Date.now()): boolean {
    if (now - (lastAt.get(key) ?? -Infinity) < relistMs) return false;
    lastAt.keep(key, now);
    return true;
  };
}
