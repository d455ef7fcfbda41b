/*
 * Tests what checks of a film are built from: the queue for slots, the run that several callers
 * share, the comparison of two reports, the search for unusable scenes and the capture of a site.
 * The first two tests steer the order of events with promises and abort signals held by hand. The
 * last two work on real files in a project that `openJobs` provides.
 */
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { createCheckSlots } from '../slots.ts';
import { captureSite } from './captureSite.ts';
import { baselineOf, newProblems, readCheckReport } from './checkReading.ts';
import { createSharedRuns } from './sharedRuns.ts';
import { checkScenes } from './unusableScenes.ts';

/**
 * Nothing keeps the controller, so this signal never aborts.
 */
const { signal } = new AbortController();

test('a slot goes to the next who still waits', async () => {
  const [slots, left, order] = [createCheckSlots(1), new AbortController(), [] as string[]];
  let free = () => {};
  const held = new Promise<void>((settle) => (free = settle));
  const take = (name: string, own = signal, waitMs = Infinity) =>
    slots.withSlot(own, waitMs, () => held.then(() => order.push(name)));
  // `first` gets the only slot and holds it until `free` is called; the others queue behind it in
  // this order.
  const all = Promise.allSettled([take('first'), take('gone', left.signal), take('second'), take('third')]);
  left.abort();
  // Has to come before `free`: the wait of 1 ms can only run out while `first` still holds the
  // slot.
  await expect(take('impatient', signal, 1)).rejects.toThrow('Busy: 1 checks running');
  free();
  await all;
  expect(order).toEqual(['first', 'second', 'third']);
});

test('a shared check goes on until the last who asked has left', async () => {
  const [share, begun, callers] = [
    createSharedRuns<never>(),
    [] as AbortSignal[],
    [1, 2].map(() => new AbortController()),
  ];
  // The work never settles by itself, so the callers can only be released by their own aborts.
  const all = Promise.allSettled(
    callers.map((caller) => share('film', caller.signal, (own) => new Promise(() => begun.push(own)))),
  );
  callers[0]!.abort();
  // A single entry shows that two callers began one run; false shows that it outlives the first
  // who leaves.
  expect(begun.map(({ aborted }) => aborted)).toEqual([false]);
  callers[1]!.abort();
  expect(begun.map(({ aborted }) => aborted)).toEqual([true]);
  await all;
});

const [lintError, playError] = [
  { code: 'syntax', message: 'Broken' },
  { code: 'page_error', message: 'x is not defined' },
];
const report = (lint: object[], runtime: object[]) =>
  readCheckReport({ lint: { findings: lint }, runtime: { findings: runtime } });

test.each([
  { why: 'a new error of the playing film', before: report([], []), after: report([], [playError]), added: 1 },
  { why: 'one that was there', before: report([], [playError]), after: report([], [playError]), added: 0 },
  { why: 'the film did not play before', before: report([lintError], []), after: report([], [playError]) },
  { why: 'an old error keeps the film from playing', before: report([lintError], []), after: report([lintError], []) },
  { why: 'the browser failed', before: report([], []), after: report([], [{ code: 'check_deadline' }]) },
])('a turn is blamed only for what is surely its own: $why', ({ added, after, before }) => {
  // A row without `added` expects undefined, which says that the reports allow no answer. That
  // differs from 0, where they were compared and nothing was new.
  expect(newProblems(baselineOf(before), after)?.length).toBe(added);
});

test('scenes that cannot be shown are found, each once', async () => {
  const { project } = await openJobs();
  // `gone` is named twice and never written, so it must be reported once, as missing.
  const hosts = ['good', 'empty', 'bare', 'gone', 'gone'].map(
    (name) => `<div data-composition-src="${name}.html"></div>`,
  );
  const files = {
    index: `<div data-composition-id="film">${hosts.join('')}</div>`,
    good: '<div data-composition-id="a">',
    empty: '\n',
    bare: '<p>',
  };
  for (const [name, text] of Object.entries(files)) await writeFile(join(project, `${name}.html`), text);
  // The problems follow the order of the hosts in the index, and `good` is absent although its tag
  // is never closed.
  expect((await checkScenes(project)).unusable.map(({ problem }) => problem)).toEqual(['empty', 'no-root', 'missing']);
});

test('a capture takes only web addresses, and leaves nothing when it fails', async () => {
  const { project: root } = await openJobs();
  // A null code means that the command was ended from outside. With nothing on stdout there is no
  // report, so the words come from stderr: the progress line gives the phase, the other line is
  // quoted.
  const run = async () => ({
    stdout: '',
    stderr: '[capture] {"phase":"fonts","status":"started"}\nOut of memory',
    code: null,
  });
  for (const address of ['file:///etc/passwd', '--help'])
    await expect(captureSite(address, root, run)).rejects.toThrow('Only an http');
  expect(await captureSite('https://example.com', root, run)).toEqual({
    failed: 'Out of memory\nvantora capture was ended before it printed a report, after its fonts phase started.',
  });
  // The refused addresses fail before a folder is made, and the failed run removes its own.
  expect(await readdir(root)).toEqual([]);
});
