/*
 * Tries the steps around a launch with stubs for dialogs, downloads and system commands. Several
 * tests collect what the code tells in one array and compare it whole, so order and repeats count
 * as much as content. The sign-in test works in a folder on disk, because its two sides meet
 * there.
 */
import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import { EventEmitter } from 'node:events';
import { readdir } from 'node:fs/promises';
import { assert, expect, test, vi } from 'vitest';
import { createAppEnding } from '../quit/appEnding.ts';
import { raiseThreadsAtExit } from '../quit/raiseThreads.ts';
import { readLaunch, reopenArguments } from '../launchArguments.ts';
import { launchCheck } from './launchCheck.ts';
import { offerTab } from './offerTab.ts';
import { type OpeningProgress, createLinkOpener } from '@vantora/projects/links/openLink.ts';
import { handSignInBack, waitForSignInHandBack } from '@vantora/account/signIn/handBack.ts';
import { claimToastShortcut, startMenuShortcut } from './toastShortcut.ts';

test('a launch names a path, a link or a project, and a restart opens none of them again', () => {
  const args = ['--flag', 'VANTORA://open?x', 'Film', '--project=one', '--project=two'];
  // The scheme is matched whatever its case, a relative path counts from `folder`, and the first
  // of two `--project` values wins.
  expect(readLaunch({ args, folder: '/work' })).toEqual({ path: '/work/Film', link: args[1], projectId: 'one' });
  // Neither an id with `&` in it nor a link of another scheme is taken, and the link does not pass
  // for a path either. A colon alone, as in the next case, still leaves a path.
  expect(readLaunch({ args: ['--project=a&run=b', 'https://a.test'], folder: '/' })).toEqual({});
  expect(readLaunch({ args: ['Talk: one'], folder: '/' })).toEqual({ path: '/Talk: one' });
  expect(reopenArguments(args, 'three')).toEqual(['--flag', '--project=three']);
});

test('while an agent is at work, whoever launches the app again gets no link of the person’s', () => {
  const said: string[] = [];
  const launch = (isAtWork: boolean) =>
    offerTab({ offer: () => 'http://link', isAgentAtWork: () => isAtWork, say: (words) => said.push(words) });
  expect([launch(false).includes('http://link'), said]).toEqual([true, []]);
  // At work, the link goes to `say` and stays out of the answer that the launching program reads.
  expect([launch(true).includes('http://link'), said]).toEqual([false, ['http://link']]);
});

test('a link’s project is fetched once, after a yes, and tells of each whole percent', async () => {
  const told: OpeningProgress[] = [];
  // The first 'link' gets the no, the second the yes. The refused link throws before it asks, or
  // it would use up an answer.
  const answers = [false, true];
  const open = createLinkOpener({
    read: (text) =>
      text
        ? { kind: 'project', link: { url: text, sha256: 'a', bytes: 1000, name: 'Boat' } }
        : { kind: 'refused', reason: '' },
    confirm: async () => answers.shift()!,
    openShare: async () => assert.fail(),
    importProject: async (_link, { onBytes }) => ([5, 10, 15, 1000].forEach((bytes) => onBytes(bytes, 1000)), '/Boat'),
    report: (progress) => told.push(progress),
  });
  await expect(open('')).rejects.toThrow('This link is damaged.');
  expect([await open('link'), told]).toEqual([undefined, []]);
  // The second call comes while the first is under way and ends with undefined, without a second
  // import.
  expect(await Promise.all([open('link'), open('link')])).toEqual(['/Boat', undefined]);
  // Of 1000 bytes, 10 tell 0.01, 15 are 1.5% and add nothing, and 1000 tell 1. The last report has
  // no fraction, so its phase stands in.
  expect(told.map(({ phase, fraction }) => fraction ?? phase)).toEqual([0, 0.01, 1, 'done']);
});

test.each([
  { quits: false, reports: [0, 3, 3, 3] },
  { quits: true, reports: [0] },
])('killed helpers count as failures unless the app goes with them: $quits', ({ quits, reports }) => {
  vi.useFakeTimers();
  const told: number[] = [];
  const ending = createAppEnding({ isQuitting: () => false, onOutsideStop: () => {} });
  // 'crashed' is told at once with 0, ahead of the 'killed' before it. The three kills are held
  // back for longer than the 1200 ms that pass here, then each is told with their count, 3.
  // `systemEnds` within that time drops them.
  for (const reason of ['killed', 'crashed', 'killed', 'killed']) {
    ending.asFailure(reason, (count) => told.push(count));
    vi.advanceTimersByTime(300);
  }
  if (quits) ending.systemEnds();
  vi.runAllTimers();
  // Real timers return before the expectation, so a failure here cannot leave later tests with
  // fake ones.
  vi.useRealTimers();
  expect(told).toEqual(reports);
});

test('a sign-in link reaches the copy that waits for it, and is left nowhere', async () => {
  const folder = (await makeHome()).at('sign-in');
  const link = 'vantora://signin?code=secret&state=one';
  expect(await handSignInBack(folder, link), 'nobody waits').toBe(false);
  const waiting = waitForSignInHandBack(folder, 'one', () => true);
  // The waiting side has to leave its file first; a link handed over earlier would find nobody, as
  // above.
  await expect.poll(() => readdir(folder)).toHaveLength(1);
  // A link with another state is turned down and the wait goes on, so the right one still arrives.
  expect(await handSignInBack(folder, link.replace('one', 'other'))).toBe(false);
  expect([await handSignInBack(folder, link), await waiting]).toEqual([true, link]);
  expect([await waitForSignInHandBack(folder, 'one', () => false), await readdir(folder)]).toEqual([undefined, []]);
});

test.each([
  { why: 'its target differs in case alone', now: { target: 'C:\\APP.exe', appUserModelId: 'Vantora' }, end: 'kept' },
  { why: 'it has another id', now: { target: 'C:\\app.exe', appUserModelId: null }, end: 'written' },
  { why: 'there is none, and none can be made', end: 'failed' },
])('the shortcut for notices on Windows: $why', async ({ now, end }) => {
  // One stub answers every command, so without `now` both reading and making the shortcut fail,
  // and the result is 'failed', not a rejection.
  const run = async () => (now ? { stdout: JSON.stringify(now), stderr: '' } : Promise.reject(new Error('denied')));
  const path = startMenuShortcut('C:\\Data', 'Vantora');
  expect(await claimToastShortcut({ path, target: 'C:\\app.exe', appUserModelId: 'Vantora' }, run)).toBe(end);
});

test('on macOS the threads are raised at the exit, or it is said why not', () => {
  const [said, ending] = [[] as unknown[], Object.assign(new EventEmitter(), { platform: 'darwin' })];
  const parts = { ending, reopen: () => ({ program: 'app', args: [] }), log: (line: string) => said.push(line) };
  const boost = { raiseThreads: () => 7, listenForReopen: (program: string) => said.push(program) };
  const works = raiseThreadsAtExit({ ...parts, load: () => boost });
  const missing = raiseThreadsAtExit({ ...parts, load: () => assert.fail('gone') });
  ending.emit('exit');
  expect([works, missing]).toEqual([{ raised: 7 }, { error: 'gone' }]);
  // `works` was set up first, yet its 'app' comes last: listening for the reopen starts at the
  // exit, while a failed load is logged at once.
  expect(said).toEqual([expect.stringContaining('did not load: gone'), 'app']);
});

test('the launch check tells of each native part how it went', async () => {
  const parts = { engine: async () => 'answered', driver: () => Promise.reject(new Error('no')) };
  // A part that rejects gives its message as its answer and does not keep the other from being
  // told.
  expect(await launchCheck(parts)).toBe(`[launch check] {"arch":"${process.arch}","engine":"answered","driver":"no"}`);
});
