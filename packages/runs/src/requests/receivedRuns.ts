import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import { runFolders } from '../runFolders.ts';

interface ReceivedParts {
  /** The projects around a folder and in it that hold files from somebody else. */
  rootsOf: (folder: Folder) => Promise<{ roots: Folder[] }>;
  /** Moves repositories that came with such files out of git's reach. */
  checkGit: (folder: Folder) => Promise<unknown>;
  /** What the project asks for from now on may be the wish of whoever sent the files that its agent reads. */
  noteReader: (project: Folder) => Promise<void>;
}

function unchecked(failure: unknown): Folder[] {
  noteError(failure, 'runReceived');
  return [];
}

/**
 * An agent runs git in the folders that it is given, and copies from them. So those with received files are looked at
 * before it begins, and they and its project once more when it is done.
 */
export function createReceivedRuns({ rootsOf, checkGit, noteReader }: ReceivedParts) {
  const held = new Map<string, Promise<Folder[]>>();

  async function check({ attachments, projectPath }: JobFacts): Promise<Folder[]> {
    const found = await Promise.all(runFolders(projectPath, attachments).readDirs.map(rootsOf));
    const roots = [...new Set(found.flatMap((one) => one.roots))];
    await Promise.all([...roots.map(checkGit), roots.length > 0 && noteReader(projectPath)]);
    return roots;
  }

  return {
    async before(job: JobFacts): Promise<void> {
      if (!held.has(job.id)) held.set(job.id, check(job).catch(unchecked));
      await held.get(job.id);
    },
    /** Hears of every change of a job. */
    follow(job: AgentJob): void {
      const roots = isLive(job) ? undefined : held.get(job.id);
      if (!roots) return;
      held.delete(job.id);
      void roots.then((folders) => Promise.all([job.projectPath, ...folders].map(checkGit))).catch(unchecked);
    },
  };
}
