/*
 * Turns the end of an agent's update into an answer that the person can act on. A run that failed
 * is matched against what it printed, and the first known cause gives the message. A run that
 * ended well is judged by the version the program reports afterwards, since a clean exit alone
 * does not prove that anything changed.
 */
import { platformWords } from '@vantora/studio-contracts/platformWords.ts';

import { deniedWords } from '../engineFacts.data.ts';
import { type SetupEnd, ownershipFix } from './setupWords.ts';
import { isOlder } from '@vantora/studio-contracts/updates/isOlder.ts';

type UpdateProblem = 'offline' | 'no_space' | 'denied' | 'stopped' | 'silent' | 'stale';

export type UpdateAnswer =
  | { ok: true; version: string; already?: boolean }
  | { ok: false; kind: UpdateProblem; message: string; command?: string; timedOut?: true };

const words = platformWords(process.platform);

/** An update that ended well, by what the program says of itself afterwards. */
export function verifyUpdate(
  { before, latest, version }: { before?: string; latest?: string; version?: string },
  { label, line }: { label: string; line: string },
): UpdateAnswer {
  if (!version) {
    const message = `${label} stopped answering after its update. Run it in ${words.shell}: ${line}`;
    return { ok: false, kind: 'silent', message, command: line };
  }
  // Without a known earlier version, any version that is reported counts as a success.
  if (version !== before) return { ok: true, version };
  // The same version is fine unless a newer one is known: 1.2.0 before and after is `already` when
  // the latest is 1.2.0 or unknown, and `stale` when it is 1.3.0.
  if (!latest || !isOlder(version, latest)) return { ok: true, version, already: true };
  const message = `${label} didn't change after its update. Another copy of it may be running first. Update that copy in ${words.shell}: ${line}`;
  return { ok: false, kind: 'stale', message, command: line };
}

export function updateFailure(
  { code, lines, stopped }: SetupEnd,
  { label, line }: { label: string; line: string },
): Extract<UpdateAnswer, { ok: false }> | undefined {
  // A run that was stopped counts as failed even with exit code 0.
  if (code === 0 && !stopped) return undefined;
  const says = (pattern: RegExp) => lines.some((text) => pattern.test(text));
  const byHand = `Run it in ${words.shell}: `;
  // A command takes precedence over `fix` in the message; with neither, the reason stands alone.
  const tell = (kind: UpdateProblem, reason: string, command: string | undefined, fix = '') => ({
    ok: false as const,
    kind,
    message: [reason, command ? byHand + command : fix].filter(Boolean).join(' '),
    ...(command && { command }),
  });
  // The order of these checks decides: output that names both a failed lookup and a full disk is
  // answered as offline.
  if (says(/ENOTFOUND|EAI_AGAIN|ENETUNREACH|ECONNREFUSED|could ?n[o']t resolve|network is unreachable/i)) {
    const fix = 'Check your connection, then try again.';
    return tell('offline', `${label} could not reach the internet to update.`, undefined, fix);
  }
  if (says(/ENOSPC|no space left/i)) {
    return tell(
      'no_space',
      `Not enough disk space to update ${label}. Free up at least 1 GB and try again.`,
      undefined,
    );
  }
  if (says(deniedWords)) {
    const owned = ownershipFix(lines);
    const reason = `${label} is installed where your ${words.computer} account can't change it.`;
    // When the owner of the folder can be told from the output, the command is the one that gives
    // the folder back, not the update itself.
    return tell('denied', owned?.reason ?? reason, owned?.command ?? line);
  }
  if (says(/could not detect the installation method/i)) {
    const fix = 'Update it the way you installed it (npm, Scoop or the installer on opencode.ai), then try again.';
    return tell('stopped', `${label} can't tell how it was installed, so it can't update itself.`, undefined, fix);
  }
  if (says(/git bash is required/i)) {
    const fix = 'Install Git for Windows (https://git-scm.com), then try again.';
    const reason = `${label} updates with an installer that needs Git for Windows, which isn't installed.`;
    return tell('stopped', reason, undefined, fix);
  }
  const failure = tell('stopped', `The ${label} update stopped before it finished.`, line);
  // Both ways of being stopped set `timedOut`, but only here: a cause recognised above is returned
  // without it.
  return stopped ? { ...failure, timedOut: true } : failure;
}
