/*
 * Gathers what the app needs to know around the start of a Codex thread: whether the granted
 * access fits the request, how to word a start that takes too long, which skills are the person's
 * own, and what the file of an earlier chat tells. The functions do not call one another; two of
 * them read the step list that a Codex session fills. The file readers answer 0 or null when a
 * file cannot be opened, so callers need no check beforehand. The one state kept here is a flag
 * for the first start that is reported.
 */
import { recordLines } from '@vantora/system/process/readLines.ts';
import { track } from '@vantora/system/reports/track.ts';
import { open } from 'node:fs/promises';
import { dirname } from 'node:path';

import type { CodexStart } from '../commandLines/codex.ts';
import { type Fields, fieldsOf, listOf, numberOf, parseObject, textOf } from '../parsers/parser.ts';
import type { Skill } from '../skills/skillFile.ts';
import type { CodexStep } from './session.ts';

export const CODEX_READ_ONLY =
  'Codex may only read on this computer, by a rule of your organization or of its settings, so it cannot change the film. Choose another agent.';
export const CODEX_ACCESS_REFUSED =
  'Codex would not work with the access that Vantora asked for, so nothing ran. Check its settings, or choose another agent.';

/**
 * A position in these two lists is a rank, from least to most access. Codex reports the names in
 * another spelling than it is asked in, so both lists must keep the same order and length.
 */
const askedRanks = ['read-only', 'workspace-write', 'danger-full-access'];
const reportedRanks = ['readOnly', 'workspaceWrite', 'dangerFullAccess'];

/** Rules of a company can give a thread another access than the one that was asked for. More is never accepted. */
export function codexAccessCheck(
  asked: Pick<CodexStart['thread'], 'sandbox' | 'approvalPolicy' | 'approvalsReviewer'>,
  { approvalPolicy, approvalsReviewer, sandbox }: Fields,
  platform: string = process.platform,
): { kind: 'same' | 'limited' | 'read-only' | 'refused'; code?: string } {
  const type = textOf(fieldsOf(sandbox)?.type);
  const [wanted, given] = [askedRanks.indexOf(asked.sandbox), reportedRanks.indexOf(type)];
  const code = `sandbox:${type}`;
  // An unknown name has rank -1 and is refused. Asked for workspace-write (1) and given
  // dangerFullAccess (2), the thread is refused too.
  if (given < 0 || given > wanted) return { kind: 'refused', code };
  if (given === 0) return { kind: 'read-only', code };
  // Only full access cut down to workspace-write gets here: ranks 2 and 1. On Windows that counts
  // as refused, elsewhere as limited.
  if (given < wanted) return { kind: platform === 'win32' ? 'refused' : 'limited', code };
  // From here on the sandbox is the one asked for, and only the approval rules can still differ.
  if (approvalPolicy !== asked.approvalPolicy) return { kind: 'limited', code: `approval:${textOf(approvalPolicy)}` };
  // Another reviewer matters only if the automatic one was asked for.
  const unreviewed = asked.approvalsReviewer === 'auto_review' && approvalsReviewer !== 'auto_review';
  return unreviewed ? { kind: 'limited', code: `reviewer:${textOf(approvalsReviewer)}` } : { kind: 'same' };
}

export const startLimitMs = 90_000;

/**
 * `now` must come from performance.now(), the clock that stamps `at` in each step. A step without
 * `ms` is still waiting for its answer.
 */
export function codexSlowStart(steps: readonly CodexStep[], now: number): string {
  const seconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`;
  const done = steps.filter(({ ms }) => ms !== undefined);
  const stuck = steps.find(({ ms }) => ms === undefined);
  const phrase = stuck
    ? `it was still on ${stuck.method} after ${seconds(now - stuck.at)}`
    : `the app was still preparing after ${done.at(-1)?.method ?? 'launch'}`;
  const times = done.map(({ method, ms }) => `${method} ${seconds(ms!)}`).join(', ');
  // With initialize answered in 1.2 s and thread/start waiting for 88.7 s, the brackets read "it
  // was still on thread/start after 88.7 s; initialize 1.2 s". If nothing was answered, the part
  // from the semicolon on is dropped.
  return `Codex took over ${startLimitMs / 1000} s to start this chat (${phrase}${times && `; ${times}`}). Send again to retry.`;
}

/** The skills that the person has made, out of an answer to "skills/list". */
export function userSkillsOf(answer: Fields): Skill[] {
  return listOf(answer.data)
    .flatMap(({ skills }) => listOf(skills))
    .filter(({ path, scope }) => scope === 'user' && textOf(path))
    .map(({ description, name, path }) => ({
      name: textOf(name),
      description: textOf(description),
      folder: dirname(textOf(path)),
    }));
}

const tailBytes = 512 * 1024;

/** The size of a chat when it was last worked in, from the end of its file; 0 when that is not known. */
export async function codexLastTokens(file: unknown): Promise<number> {
  const handle = textOf(file) ? await open(textOf(file)).catch(() => undefined) : undefined;
  if (!handle) return 0;
  try {
    const { size } = await handle.stat();
    // A file of 2,000,000 bytes is read from byte 1,475,712 on, a shorter one than the limit from
    // its start. The cut can fall inside a line, which then does not parse and gives no count.
    const length = Math.min(size, tailBytes);
    const { buffer } = await handle.read(Buffer.alloc(length), 0, length, size - length);
    const counts = buffer
      .toString()
      .split('\n')
      .filter((line) => line.includes('"token_count"'))
      .map((line) => fieldsOf(fieldsOf(fieldsOf(parseObject(line)?.payload)?.info)?.last_token_usage)?.total_tokens);
    // Later lines are newer, so the last usable number wins; entries without one are passed over.
    return counts.map(numberOf).findLast((count) => count !== undefined) ?? 0;
  } finally {
    await handle.close();
  }
}

/** Whether a chat's file holds an entry that passes `test`. Null: that cannot be told, or the file is another chat's. */
export async function codexSessionHas(file: string, id: string, test: (entry: Fields) => boolean) {
  const handle = await open(file).catch(() => undefined);
  let isOwn = false;
  try {
    // A file that did not open gives an empty loop, and so null.
    for await (const line of handle ? recordLines(handle.createReadStream()) : []) {
      if (!line.trim()) continue;
      const entry = parseObject(line);
      if (isOwn && entry && test(entry)) return true;
      // The first line that is not blank must be the session_meta of this very chat, or the answer
      // is null at once. Since `test` runs before this line, it never sees that first entry.
      isOwn ||= entry?.type === 'session_meta' && fieldsOf(entry.payload)?.id === id;
      if (!isOwn) return null;
    }
    return isOwn ? false : null;
  } catch {
    return null;
  } finally {
    await handle?.close();
  }
}

/**
 * Lives as long as the module is loaded, so first_start is true for one report per process.
 */
let hasStarted = false;

export function noteCodexStart(steps: readonly CodexStep[], skills: number, resumed: boolean, home: string): void {
  // Any thread method becomes thread_ms, while account/login/start becomes account_login_start_ms.
  // A step without an answer counts as 0.
  const times = steps.map(({ method, ms = 0 }) => {
    const name = method.startsWith('thread/') ? 'thread' : method.replaceAll('/', '_');
    return [`${name}_ms`, Math.round(ms)] as const;
  });
  // The order must stay descending, because the first band that fits is taken: 60 skills give
  // "50-199". The band from 0 catches the rest, which is why the lookup below can do without a
  // fallback.
  const bands = [
    [200, '200+'],
    [50, '50-199'],
    [10, '10-49'],
    [1, '1-9'],
    [0, '0'],
  ] as const;
  track('desktop_codex_started', {
    ...Object.fromEntries(times),
    total_ms: times.reduce((sum, [, ms]) => sum + ms, 0),
    first_start: !hasStarted,
    resumed,
    user_skills: bands.find(([least]) => skills >= least)![1],
    home_synced: /onedrive|dropbox|icloud|mobile documents|clouddocs|google ?drive|^\\\\/i.test(home),
  });
  hasStarted = true;
}
