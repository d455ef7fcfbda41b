import type { Folder } from '@vantora/studio-contracts/units.ts';
import { plainWords } from '../references/promptReference.ts';
import { splitAbilities } from '../references/wordsAndTools.ts';
import { whereaboutsOf } from './startRun.ts';

/** Tells an agent at work what it should do otherwise. False: it takes nothing more, and the words need a request of their own. */
export async function correctRun(project: Folder, jobId: string, words: string): Promise<boolean> {
  const correction = plainWords(splitAbilities(words).words).trim();
  return (await desktop.agent.steer(jobId, correction, { playhead: whereaboutsOf(project).playhead })) !== null;
}
