import type { Repository } from '@vantora/studio-contracts/bridge/areas/repos.ts';
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { track } from '@vantora/system/reports/track.ts';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';

import { referenced } from '@vantora/runs/runFolders.ts';

/** The last used first. */
const savedRepos = z.array(z.object({ path: z.string(), projects: z.array(z.string()) })).catch([]);
const most = { repos: 50, projects: 20 };

const isFolder = async (path: string) => (await stat(path).catch(() => undefined))?.isDirectory();

export const repositoryAt = (path: Folder): Repository => ({ path, name: basename(path) });

/** The code that the person has sent with requests, so that they need not look for its folder again. */
export function createKnownRepos(file: string) {
  const read = async () => savedRepos.parse(await readKept(file, []));
  /** The repositories of each request that has not ended; a request that waits for its turn may still get more. */
  const noted = new Map<string, Set<string>>();

  const remember = (project: Folder, paths: readonly Folder[]) =>
    withFileLock(file, async () => {
      const known = await read();
      const used = paths.map((path) => {
        const before = known.find((repo) => repo.path === path)?.projects ?? [];
        return { path, projects: [...new Set([project, ...before])].slice(0, most.projects) };
      });
      const others = known.filter(({ path }) => !paths.includes(path));
      await writeKept(file, [...used, ...others].slice(0, most.repos));
    });

  return {
    /** The project lies elsewhere now; what was sent in it is still its own. */
    moved: (from: Folder, to: Folder) =>
      withFileLock(file, async () => {
        const known = await read();
        if (!known.some(({ projects }) => projects.includes(from))) return;
        const named = (project: Folder) => (project === from ? to : project);
        await writeKept(
          file,
          known.map(({ path, projects }) => ({ path, projects: [...new Set(projects.map(named))] })),
        );
      }),
    /** Those of this project first. One that is gone is left out but not forgotten: its drive may come back. */
    async list(project?: Folder): Promise<Repository[]> {
      const known = await read().catch(() => []);
      const isOwn = ({ projects }: (typeof known)[number]) =>
        Number(project !== undefined && projects.includes(project));
      const paths = known.toSorted((a, b) => isOwn(b) - isOwn(a)).map(({ path }) => path);
      const areThere = await Promise.all(paths.map(isFolder));
      return paths.filter((_, place) => areThere[place]).map(repositoryAt);
    },

    /** Hears of every change of a job. One that was not taken, or is read back from a project, is never live. */
    async follow(job: JobFacts): Promise<void> {
      const { id, attachments = [], projectPath } = job;
      if (!isLive(job)) return void noted.delete(id);
      const sent = attachments.filter(
        ({ kind, origin, path }) => kind === 'repo' && origin && !noted.get(id)?.has(path),
      );
      if (!sent.length) return;
      noted.set(id, new Set(attachments.map(({ path }) => path)));
      const folders = referenced(sent, ['repo']);
      await remember(projectPath, folders);
      const from = (place: string) => sent.filter(({ origin }) => origin === place).length;
      track('desktop_repos_sent', {
        repos: sent.length,
        from_list: from('list'),
        from_dialog: from('dialog'),
        remembered: folders.length,
      });
    },
  };
}
