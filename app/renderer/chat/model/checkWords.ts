/*
 * Turns the state of a check into a tone and a sentence, with a request for the agent when
 * something was found. The state decides first: problems are read only when it is neither
 * `checking` nor `unchecked`.
 */
import type { JobCheck } from '@vantora/studio-contracts/runs/agentJob.ts';

export interface CheckWords {
  tone: 'checking' | 'unchecked' | 'problems' | 'clean';
  words: string;
  /** How many there are, before the first of them. */
  lead?: string;
  /** Asks the agent to mend what was found. */
  fix?: string;
}

/** What the look at a run's result has found. */
export function checkWords({ problems = [], state, why }: JobCheck): CheckWords {
  if (state === 'checking') return { tone: 'checking', words: 'Checking…' };
  if (state === 'unchecked') {
    if (why === 'blocked') {
      const words = "Couldn't check: this video already has an error from before this change.";
      return { tone: 'unchecked', words };
    }
    const what = why === 'timed-out' ? "Couldn't finish checking in time" : "Couldn't check this change";
    return { tone: 'unchecked', words: `${what}. The edit is in; play it back to make sure it looks right.` };
  }
  const [first] = problems;
  if (!first) return { tone: 'clean', words: 'Checked: no new problems' };
  // Two problems give the lead "2 new problems"; `words` holds just the first, while `fix` lists
  // both, so the agent is told more than the line shows.
  const told = problems.map(({ message, where }) => (where ? `${message} (${where})` : message));
  return {
    tone: 'problems',
    lead: `${problems.length} new problem${problems.length === 1 ? '' : 's'}`,
    words: told[0]!,
    fix:
      told.length === 1
        ? `Fix this problem the check found: ${told[0]}`
        : `Fix these problems the check found:\n${told.map((one) => `- ${one}`).join('\n')}`,
  };
}
