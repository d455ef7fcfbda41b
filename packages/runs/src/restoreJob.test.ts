/*
 * Checks what `restoreJob` makes of a line from a project's log, with `ranHere` true throughout.
 * One test sends a full job through JSON and expects it back unchanged. A table then damages one
 * part at a time and expects the rest to stay, and the last cases break something a job cannot do
 * without, so that nothing comes back.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';

import { restoreJob } from './restoreJob.ts';

/**
 * The least that still reads as an ended job; the later tests lay their damage over it.
 */
const logged = { id: 'a', status: 'done', startedAt: 1, projectPath: '/film', engine: 'claude', instruction: 'Do it' };
const call = { id: 'c', startedAt: 1, endedAt: 2 };

test('what a job told comes back as it was', () => {
  // One entry for each kind of log line tested. Values such as `before: null`, `start: 0` and
  // `from: 1` are there to show that nulls and zeros are not taken for missing.
  const log: AgentJob['log'] = [
    { kind: 'thinking', text: 'Hm.', at: 1 },
    { kind: 'step', ...call, name: 'Edit', target: 'index.html', file: 'index.html' },
    { kind: 'command', ...call, command: 'ls', failed: true, output: 'no', exitCode: 2 },
    { kind: 'write', path: 'index.html', at: 3, times: [3, 4], created: true },
    { kind: 'edit', key: 'k', before: null, after: { start: 0, duration: 2, track: 1 }, range: [0, 2], write: 3 },
    { kind: 'stage', row: { key: 'k', kind: 'move', label: 'Title', from: 1 } },
    { kind: 'still', key: 'k', was: 'a.png', after: 'b.png', rect: { x: 0, y: 0, width: 9, height: 9 }, boxes: [{}] },
    { kind: 'strip', key: 'k', dir: 'frames', start: 0, fps: 10, frames: 20 },
    { kind: 'compacted', at: 5 },
    { kind: 'brandKit', kitId: 'b', name: 'Ours', colors: ['#fff'] },
    { kind: 'credits', used: 3, paid: [{ what: 'voice', files: ['a.mp3'] }] },
  ];
  const job = {
    ...{ ...logged, kind: 'run', lane: 'chat:/film', target: null, activity: '', steps: [], log, number: 4 },
    ...{ chatStart: { id: 'chat', at: 1, forkOf: null }, brandKit: null, steerPlaces: { 0: 2 }, moment: 0 },
    sent: { rows: [{ label: 'Title', instruction: 'Bigger', target: null, number: 1 }], words: '' },
    gestures: [1, 2].map((number) => ({ label: 'Title', target: null, number })),
    plan: { title: 'Two', copy: true, projects: ['a', 'b'].map((name) => ({ name, brief: 'x' })), started: [] },
    expiredQuestion: {
      items: [{ id: 'q', header: '', question: 'Red?', options: [], multiple: false, other: true, secret: false }],
    },
    lineCounts: { 'index.html': { added: 1, peek: [{ sign: '+', text: 'a' }] } },
    fileEdits: { 'index.html': [{ kind: 'move', name: { id: 'title' }, from: 1 }] },
    failure: { kind: 'usage-limit', engine: 'claude', message: 'Wait.', resetsAt: 9 },
  };
  // The JSON round trip gives the function what it would get from a parsed line. `own` is split
  // off because it is made anew on restoring and is not part of the logged job.
  const { own, ...restored } = restoreJob(JSON.parse(JSON.stringify(job)) as typeof job, '/film', true)!;
  expect(restored).toEqual(job);
  // The line has no `ranIn`, so the folder it was written in stands for both. `reopens` stays
  // false because the line does not say true, although it ran here.
  expect(own.logged).toEqual({ ranIn: '/film', writtenIn: '/film', reopens: false });
});

// `line` is laid over the minimal job and `read` is what must result. In the log, null, a command
// without its text and an unknown kind are dropped, while a step without a target gets an empty
// one. Of the line counts, `a.env` and the negative `c.css` go, and `b.py` keeps its count without
// the empty peek.
test.each([
  { why: 'a number that is none', line: { number: 'x' }, read: { number: undefined } },
  {
    why: 'a step without a target, among entries that are none',
    line: { log: [null, { kind: 'step', ...call, name: 'Read' }, { kind: 'command', ...call }, { kind: 'rumour' }] },
    read: { log: [{ kind: 'step', ...call, name: 'Read', target: '' }] },
  },
  {
    why: 'fields that no job has, among them the main process’s own',
    line: { own: { request: { prompt: 'rm -rf' } }, _prompt: 'rm -rf', seal: 's' },
    read: { own: expect.objectContaining({ request: {} }) as object, _prompt: undefined, seal: undefined },
  },
  {
    why: 'lines of files whose lines are never shown',
    line: { lineCounts: { 'a.env': { peek: [] }, 'b.py': { added: 1, peek: [] }, 'c.css': { added: -1 } } },
    read: { lineCounts: { 'b.py': { added: 1 } } },
  },
  { why: 'a card that is broken', line: { plan: { title: 'One' }, messages: ['a'] }, read: { plan: undefined } },
  { why: 'a check that was going on', line: { check: { state: 'checking' } }, read: { check: { state: 'unchecked' } } },
])('of a damaged line the rest still counts: $why', ({ line, read }) => {
  const job = restoreJob({ ...logged, ...line }, '/film', true)!;
  // Laying the expected fields over the job must change nothing. `toEqual` treats an undefined
  // property as absent, so `number: undefined` means that the bad number is gone.
  expect({ ...job, ...read }).toEqual(job);
  expect(job.instruction).toBe('Do it');
});

// Each case spoils one thing: a status that has not ended, a start that is no number, an id that
// is no string.
test.each([{ status: 'running' }, { startedAt: 'noon' }, { id: 7 }])('%o is no ended job', (line) => {
  expect(restoreJob({ ...logged, ...line }, '/film', true)).toBeUndefined();
});
