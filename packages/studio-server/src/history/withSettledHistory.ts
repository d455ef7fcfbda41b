import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import type { FileHistory } from './fileHistory.ts';
import type { ProjectHistories } from './projectHistories.ts';

/**
 * For whoever takes a project back, the person as well as an agent: behind the person's writes that are under way, which
 * would else be taken for files that nobody wants, and while nobody else does it.
 */
export async function withSettledHistory<Result>(
  { historyFor, personWritesSettled }: Pick<ProjectHistories, 'historyFor' | 'personWritesSettled'>,
  project: Folder,
  work: (history: FileHistory) => Promise<Result>,
): Promise<Result> {
  await personWritesSettled(project);
  return withFileLock(project, async () => work(await historyFor(project)), { kind: 'step' });
}
