import type { SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';

import { deniedWords, installProblems } from '../engineFacts.data.ts';

export interface SetupEnd {
  /** Null when a signal ended it, or it never started. */
  code: number | null;
  /** Why it ended otherwise than by itself. */
  stopped?: 'timed-out' | 'silent';
  /** The system's word for why it did not start. */
  startCode?: string;
  /** The last of what it printed. */
  lines: readonly string[];
}

/** What the page gets, and for the log alone a word for how the step ended, with facts. */
export type StepResult = SetupResult & { outcome: string; facts?: Record<string, string | number> };

interface Step {
  kind: 'install' | 'sign-in';
  label: string;
  /** What the person can run instead. */
  command: string;
  platform?: string;
}

/** PowerShell starts, and cannot load what it is made of. */
const shellFault = /internal windows powershell error|loading managed windows powershell failed/i;

/** How a step ended, in a word for the log and a sentence for the person that says what to do. */
export function setupResult(
  { code, lines, startCode, stopped }: SetupEnd,
  { command, kind, label, platform = process.platform }: Step,
): StepResult {
  const tell = (outcome: string, message: string, byHand = true, more: Partial<SetupResult> = {}) => ({
    ok: false,
    outcome,
    message,
    command: byHand ? command : '',
    ...more,
  });
  if (code === 0 && !stopped) return { ok: true, outcome: 'ok' };
  if (kind === 'sign-in') {
    if (startCode === 'ENOENT') return tell('not-found', `${label} was not found on this computer.`, false);
    if (lines.some((line) => /login cancelled/i.test(line)))
      return { ok: false, cancelled: true, outcome: 'cancelled' };
    if (lines.some((line) => line.startsWith('ChatGPT login is disabled.'))) {
      return tell(
        'key-needed',
        'Your organization requires an API key for Codex, so ChatGPT sign-in is off. In Settings, pick "An API key entered here" under Codex and enter your OpenAI API key.',
        false,
      );
    }
    if (lines.some((line) => /(?:max or pro|subscription) is required|requires a .{0,30}subscription/i.test(line))) {
      return tell(
        'no-plan',
        `This account has no plan that includes ${label}. Sign in with another one, or choose another agent.`,
        false,
      );
    }
    if (stopped) return tell('timed-out', `Nobody signed in to ${label} in time. Try again when you are ready.`);
    return tell(`exit-${code}`, 'Sign-in stopped before it finished.');
  }
  if (platform === 'win32' && (startCode || lines.some((line) => shellFault.test(line)))) {
    return startCode === 'EPERM'
      ? tell(
          'shell-blocked',
          'Windows blocked PowerShell, which the installer needs. Run the command below in a terminal you can open.',
        )
      : tell(
          'shell-broken',
          "PowerShell can't start on this computer, so the installer never ran. Ask whoever looks after this computer to repair Windows PowerShell, then try again.",
          false,
        );
  }
  if (stopped) {
    return tell(stopped, `The installer of ${label} came to a halt. Try again, or run the command below.`);
  }
  const owned = ownershipFix(lines);
  if (owned) return { ...tell('write-blocked', owned.reason), command: owned.command, mends: true };
  for (const { byHand, message, outcome, words } of installProblems) {
    const said = lines.flatMap((line) => words.exec(line)?.[0] ?? [])[0];
    if (said === undefined) continue;
    const answer = tell(outcome, message.replaceAll('{label}', label), byHand ?? true, {
      ...(outcome === 'region' && { region: true }),
    });
    return { ...answer, facts: { failure_phrase: said } };
  }
  return tell(`exit-${code}`, 'The installer stopped before it finished.');
}

/** Folders of the home that installers write to, and that an earlier `sudo` may have taken away from the person. */
const homeFolders = ['.npm', '.local', '.claude', '.codex', '.config', '.cache', '.copilot', '.opencode'];

/** A folder that belongs to somebody else, and the command that gives it back. */
export function ownershipFix(lines: readonly string[]): { reason: string; command: string } | undefined {
  const denied = lines.filter((line) => deniedWords.test(line));
  const [npm] = denied.flatMap((line) => /(?:^|['"\s])(\/.*?\/lib\/node_modules)\b/.exec(line)?.[1] ?? []);
  if (npm) {
    return {
      reason: `npm's global folder ${npm} belongs to another account, so it cannot install there.`,
      command: `sudo chown -R "$USER" ${quoted(npm)}`,
    };
  }
  const name = homeFolders.find((folder) => denied.some((line) => line.includes(`/${folder}/`)));
  if (!name) return undefined;
  return {
    reason: `Your ~/${name} folder belongs to another account, so the installer cannot write to it.`,
    command: `sudo chown -R "$USER" ~/${name}`,
  };
}

/** The name comes from what a program printed, and ends up in the person's terminal. */
const quoted = (text: string): string => `'${text.replaceAll("'", String.raw`'\''`)}'`;
