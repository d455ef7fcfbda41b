import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { watch } from 'node:fs';
import { expect, vi } from 'vitest';
import type { Workbench } from '../bench/workbench.ts';

export const until = <Answer>(check: () => Promise<Answer>) => vi.waitFor(check, { timeout: 90_000, interval: 100 });

/** The real app in a tab; it is killed as by a power cut, but for what the disk has already been told. */
export async function openKilledApp(bench: Workbench, env: NodeJS.ProcessEnv = {}) {
  const { page, pid } = await bench.openApp({ env });
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.${method}(...${JSON.stringify(args)})`);
  const kill = () => process.kill(pid, 'SIGKILL');
  /** Until it is gone, the next start would take it for a running copy. */
  async function gone() {
    await until(async () => expect(() => process.kill(pid, 0)).toThrow());
    await page.close();
  }
  return {
    call,
    paths: async () => (await call<RecentProject[]>('projects.list')).map(({ path }) => path).sort(),
    async kill() {
      kill();
      await gone();
    },
    /** Kills it the moment that something of such a name comes or goes in the folder. */
    async killAt(folder: string, name: RegExp, begin: () => Promise<unknown>) {
      const watcher = watch(folder);
      const killed = new Promise<void>((done) => {
        watcher.on('change', (_type, entry) => {
          if (!name.test(String(entry))) return;
          kill();
          watcher.close();
          done();
        });
      });
      begin().catch(() => {});
      await killed;
      await gone();
    },
  };
}
