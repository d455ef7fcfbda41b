import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';

type Setup = Pick<EngineRow, 'state' | 'startError' | 'homeMissing' | 'startCrashed'>;

/** What keeps an agent from starting, to follow its name, and what to do about it. */
function engineProblemPhrases({ homeMissing, startCrashed, startError, state }: Setup) {
  if (homeMissing) {
    return {
      problem: 'cannot start: the CODEX_HOME folder your shell sets does not exist',
      fix: 'Create it or fix the path',
    };
  }
  if (startError)
    return { problem: 'is installed but will not start', fix: startCrashed ? 'Update it' : 'Reinstall it' };
  if (state === 'not-installed') return { problem: 'is not installed', fix: 'Install it' };
  return { problem: 'is not signed in', fix: 'Sign in to it' };
}

/** What is wrong with an agent and what to do about it, in two sentences; nothing for one that is ready. */
export function engineProblem(row: EngineRow): string | undefined {
  if (row.runnable && row.state !== 'signed-out' && !row.lastRunSignedOut) return undefined;
  const { fix, problem } = engineProblemPhrases(row);
  return `${row.label} ${problem}. ${fix}.`;
}
