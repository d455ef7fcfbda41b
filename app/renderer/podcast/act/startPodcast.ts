import type { Folder } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../../frame/reports.ts';
import { changePodcast, keepAnswer, podcastOf, readStatus } from '../podcastStore.ts';

interface StartOptions {
  /** Goes on with what was stopped or has failed: finished steps are kept. */
  again?: boolean;
  /** One recording of the person's own, and not a session with several cameras. Empty: all files of the folder. */
  footage?: readonly string[] | undefined;
}

/** Lines up the recordings of a folder. Done when that has ended, perhaps after an hour. */
export async function startPodcast(project: Folder, folder: Folder, options: StartOptions = {}): Promise<void> {
  const { again = false, footage } = options;
  const isFootage = footage !== undefined || (again && podcastOf(project).status?.workflow === 'edit-footage');
  const workflow = isFootage ? { workflow: 'edit-footage' as const } : {};
  changePodcast(project, {
    startProblem: null,
    closed: false,
    // Another line-up has other guesses, and asks anew.
    ...{ answered: {}, back: null },
    known: true,
    runsSince: Date.now(),
    status: { ...workflow, state: 'running', run: 'cameras', progress: null },
  });
  try {
    const only = footage && footage.length > 0 ? { only: [...footage] } : {};
    const options = { ...workflow, ...only, ...(again && { resume: true }) };
    await keepAnswer(project, desktop.podcast.start(project, folder, options));
    changePodcast(project, { result: null });
  } catch (failure) {
    const message = failureSentence(failure);
    const now = await readStatus(project).catch(() => undefined);
    if (now === undefined) changePodcast(project, { status: { ...workflow, state: 'failed', folder, error: message } });
    else if (now?.state !== 'failed') {
      const hasCut = now?.state === 'done' && now.episode !== undefined;
      changePodcast(project, {
        startProblem: { message, folder, footage: footage ?? (isFootage ? [] : undefined), hasCut },
      });
    }
    throw failure;
  }
}
