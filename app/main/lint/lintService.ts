import { createLintPool, type LintPool } from '@vantora/studio-server/lint/lintPool.ts';
import type { Host } from '../host.ts';

const pools = new WeakMap<Host['paths'], LintPool>();

/** One for each copy of the app; its thread starts with the first request. */
export function lintOf({ paths, cleanup }: Pick<Host, 'paths' | 'cleanup'>): LintPool {
  const known = pools.get(paths);
  if (known) return known;
  const pool = createLintPool();
  cleanup.add(pool.end);
  pools.set(paths, pool);
  return pool;
}
