/*
 * Gives the app one shared lint pool and registers its end with cleanup, so the pool stops with
 * the app.
 */
import { createLintPool, type LintPool } from '@vantora/studio-server/lint/lintPool.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** Its thread starts with the first request. */
export const lintOf = oncePerApp(({ cleanup }: Pick<Host, 'paths' | 'cleanup'>): LintPool => {
  const pool = createLintPool();
  cleanup.add(pool.end);
  return pool;
});
