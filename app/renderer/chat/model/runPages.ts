import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileName, isLoosePage, isPage } from '../../media/fileWords.ts';
import { runChanges } from './runChanges.ts';

export interface RunPage {
  path: ProjectPath;
  name: string;
  /** 0: it was only attached. */
  writes: number;
}

/** Pages that a run has made or shown, each once. The film and its scenes are none of them. */
export function runPages(job: Pick<AgentJob, 'changedFiles' | 'lineCounts' | 'log' | 'messages'>): RunPage[] {
  const written = runChanges(job)
    .filter(({ failed, isGone, path }) => !failed && !isGone && isLoosePage(path))
    .map(({ path, writes }) => ({ path, name: fileName(path), writes }));
  const attached = (job.messages ?? [])
    .flatMap(({ attachments = [] }) => attachments)
    .filter(({ path }) => isPage(path))
    .map(({ name, path }) => ({ path, name: name || fileName(path), writes: 0 }));
  return [...written, ...attached].filter(
    ({ path }, place, all) => all.findIndex((one) => one.path === path) === place,
  );
}
