/*
 * Runs the launch-time install on real folders, with small text files in place of app bundles, and
 * checks when repeated update failures are told. In the first test a file's content is its build
 * label, so renaming it is a whole swap, and reading the installed path shows which build won. The
 * steps that check signatures and staging do nothing here.
 */
import { mkdir, mkdtemp, readFile, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { InstallError, type InstallSteps, launchStagedUpdate } from './stagedAtLaunch.ts';
import { createUpdateFailures } from './updateFailures.ts';

test.each<{ why: string; staged: Record<string, string>; platform?: string; runs: string; left: string[] }>([
  { why: 'an unfinished copy goes, the next is installed', staged: { '7-a': '', '8-a': '2' }, runs: '2', left: [] },
  { why: 'an older one goes', staged: { '7-a': '0' }, runs: '1', left: [] },
  { why: 'a fatal refusal ends the search', staged: { '7-a': 'locked', '8-a': '2' }, runs: '1', left: ['7-a', '8-a'] },
  {
    why: 'those of a living process, of none and of a swap stay',
    staged: { '0-a': '2', '7-a-previous': '2', '99-a': '2', 'x-a': '2' },
    runs: '1',
    left: ['0-a', '7-a-previous', '99-a', 'x-a'],
  },
  { why: 'only on macOS', staged: { '7-a': '2' }, platform: 'linux', runs: '1', left: ['7-a'] },
])('a staged update at launch: $why', async ({ staged, platform = 'darwin', runs, left }) => {
  const folder = await mkdtemp(join(tmpdir(), 'staged-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const installed = join(folder, 'V.app');
  await writeFile(installed, '1');
  for (const [name, label] of Object.entries(staged)) {
    await mkdir(join(folder, `.V.app.installing-${name}`));
    await writeFile(join(folder, `.V.app.installing-${name}/V.app`), label);
  }
  const steps: InstallSteps = {
    checkStaging: async () => {},
    labelOf: (app) => readFile(app, 'utf8'),
    checkMayReplace(old, next) {
      // '0' is not above '1', so that copy is refused and removed. 'locked' turns into NaN, which
      // fails the comparison too, but its refusal is fatal: the search stops and even 8-a stays.
      if (!(Number(next) > Number(old))) throw new InstallError('build', 'not newer', { fatal: next === 'locked' });
    },
    verify: async () => {},
    swap: (next, old, previous) => rename(old, previous).then(() => rename(next, old)),
    commit: async () => {},
    log: () => {},
  };
  const relaunch = vi.fn();
  await launchStagedUpdate(
    { platform, packaged: true, installed, running: '1', relaunch, isAlive: (pid) => pid === 99 },
    steps,
  );
  // The new app is started once if build 2 took the place, and otherwise not at all.
  expect([await readFile(installed, 'utf8'), relaunch.mock.calls.length]).toEqual([runs, Number(runs === '2')]);
  expect(await readdir(folder)).toEqual([...left.map((name) => `.V.app.installing-${name}`), 'V.app']);
});

test('failed checks are told from the third in a row, once, and never while offline', () => {
  const tell = { track: vi.fn(), noteError: vi.fn() };
  let online = false;
  const { failed, answered } = createUpdateFailures(() => online, tell);
  // The counts add up over the whole test, so each result includes the calls before it.
  const check = (times: number, background = true) => {
    for (let turn = 0; turn < times; turn++) failed({ operation: 'check', reason: String(background), background });
    return [tell.track.mock.calls.length, tell.noteError.mock.calls.length];
  };
  expect(check(5)).toEqual([0, 0]);
  online = true;
  check(2);
  answered();
  // Two failures, an answer and two more tell nothing, so an answer starts the row again. The next
  // three bring it to five, yet add one call of each kind. A check that is not in the background
  // adds only to `noteError`.
  expect([check(2), check(3), check(1, false)]).toEqual([
    [0, 0],
    [1, 1],
    [1, 2],
  ]);
});
