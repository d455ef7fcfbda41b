/*
 * Feeds small hand-made runs, failures and limits to the functions that word them for the chat,
 * and compares the words that come out. Most expectations join kinds, titles or labels into plain
 * strings, so the order of rows and actions is checked along with their wording. The helpers only
 * build input: `retimed` makes a run whose clips have changed place, `row` an agent that is ready.
 * No test changes anything that another one reads.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { FileEdit } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { expect, test } from 'vitest';
import { failureCopy, fixesFailure } from './failureCopy.ts';
import { changeCardLabel } from './fileEditWords.ts';
import { changeSummaryLine, runChanges } from './runChanges.ts';
import { runFeed } from './runFeed.ts';
import { runNeeds } from './runNeeds.ts';
import { runPages } from './runPages.ts';
import { usageLimitSummary } from './usageLimitSummary.ts';

type Place = [start: number, duration: number, track?: number];
const placeOf = ([start, duration, track = 0]: Place) => ({ start, duration, track });

/**
 * The log key and the edit's id must name the same clip: `runChanges` finds the places by
 * `index.html#` and the id. Without a match there is nothing to measure, and the title falls back
 * to "Changed …".
 */
function retimed(clips: Record<string, [Place, Place]>) {
  const log = Object.entries(clips).map(([id, [before, after]]): LogEntry => ({
    kind: 'edit',
    key: `index.html#${id}`,
    before: placeOf(before),
    after: placeOf(after),
  }));
  const edits = Object.keys(clips).map((id): FileEdit => ({
    kind: 'restyled',
    props: ['data-duration'],
    name: { id },
  }));
  return runChanges({ log, changedFiles: ['index.html'], fileEdits: { 'index.html': edits } });
}

// From [1, 5] to [3, 3] the start moves but the end stays at 6, so only the trim is told. From 5
// to 5.01 both lengths round to 50 tenths; no timed line is made, and the `data-duration` edit is
// kept as a plain change.
test.each<{ why: string; from: Place; to: Place; titles: string[] }>([
  { why: 'shorter at its end', from: [1, 5], to: [1, 3], titles: ['Trimmed Wake'] },
  { why: 'shorter at its beginning, which is no move', from: [1, 5], to: [3, 3], titles: ['Trimmed Wake'] },
  { why: 'longer and on another track', from: [1, 5], to: [1, 7, 2], titles: ['Moved Wake', 'Lengthened Wake'] },
  { why: 'nothing that can be measured', from: [1, 5], to: [1, 5.01], titles: ['Changed Wake'] },
])('a clip that is $why', ({ from, titles, to }) => {
  const changes = retimed({ wake: [from, to] });
  expect(changes.flatMap(({ lines }) => lines.map(({ title }) => title))).toEqual(titles);
  expect(changeSummaryLine(changes)).toMatch(new RegExp(`^${titles.length} change`));
});

test('many changes of one kind are one row, and files without facts are counted as files', () => {
  // Five is one more than the page tells element by element, so all go into one row. "Clip 1" to
  // "Clip 5" lose their numbers and share the name "clip", which gives the plural.
  const trims = Object.fromEntries(
    [1, 2, 3, 4, 5].map((one): [string, [Place, Place]] => [
      `clip-${one}`,
      [
        [0, 2],
        [0, 1],
      ],
    ]),
  );
  expect(retimed(trims).map(({ title }) => title)).toEqual(['Trimmed 5 clips']);
  // Neither style sheet is a page or media, so the list falls back to all paths that are not
  // hidden. That leaves two, as the one in `.vantora` is not counted.
  expect(changeSummaryLine(runChanges({ log: [], changedFiles: ['a.css', 'b.css', '.vantora/x'] }))).toBe(
    'Changed 2 files',
  );
});

test('a first film is told by its name, what is new by what it is, what is gone as gone', () => {
  // Two characters stand for a file before and after the run; a space becomes null, for a file
  // that is not there. `index.html` was there before, and counts as new only because of `video`.
  const fates = { 'index.html': 'ab', 'compositions/card.html': ' b', 'a.webp': ' b', 'old.mp4': 'a ' };
  const files = Object.entries(fates).map(([path, [before, after]]) => ({
    path,
    before: before!.trim() || null,
    after: after!.trim() || null,
  }));
  const job = {
    log: [],
    video: true,
    changedFiles: Object.keys(fates),
    step: { files },
    fileEdits: { 'index.html': [{ kind: 'added', name: {} }] },
  };
  const clipOf = (path: string) => (path.endsWith('card.html') ? { label: 'Timetable', duration: 9.6 } : undefined);
  const changes = runChanges(job, { name: 'Ferry', seconds: 20, labelOf: () => undefined, clipOf });
  // The film comes first, then its scene, then media in the order given. The added element in
  // `index.html` gets no row, since a new file is told as a whole before its elements are looked
  // at.
  expect(changes.map(({ meta, title }) => `${title}: ${meta}`)).toEqual([
    'Ferry: New film, 20 s',
    'Timetable: New scene, 9.6 s',
    'a.webp: New picture',
    'Removed old.mp4: ',
  ]);
});

test('what a step of the app has told is a row, unless the file says the same', () => {
  const told = (key: string, label: string, write?: number): LogEntry => ({
    kind: 'stage',
    row: { key, id: key, kind: 'added', label },
    ...(write && { write }),
  });
  // The gull's write of 5 matches the file written at 5, which gives its row that path and drops
  // the bare "Edited" row of the same file. The title's row gives way to the measured recolouring
  // of the same id.
  const log: LogEntry[] = [
    { kind: 'write', path: 'compositions/a.html', at: 5 },
    told('gull', 'Added a gull', 5),
    told('sun', 'Added the sun'),
    told('title', 'Told twice'),
  ];
  const fileEdits = { 'index.html': [{ kind: 'recoloured', name: { id: 'title' } }] };
  const changes = runChanges({ log, changedFiles: ['index.html'], fileEdits });
  expect(changes.map(({ meta, title }) => `${title} ${meta}`.trim())).toEqual([
    'Added a gull compositions/a.html',
    'Added the sun',
    'Recolored Title',
  ]);
  // Only the gull counts towards the scenes: the sun has no path, and the title lies in the film's
  // own page.
  expect(changeSummaryLine(changes)).toBe('3 changes in 1 scene');
});

test.each([
  [{ kind: 'added', tag: 'img' }, false, 'image Added Gull'],
  [{ kind: 'added', text: 'Hi' }, true, 'typed Typed “Hi”'],
  [{ kind: 'added', text: 'Hi' }, false, 'added Added Gull'],
  [{ kind: 'resized' }, false, 'resized Resized Gull'],
] as const)('%o on the picture', (change, typing, told) => {
  // The values are joined as kind, then label, so the order of these two properties in the result
  // matters here.
  expect(Object.values(changeCardLabel({ ...change, name: 'Gull' }, typing)).join(' ')).toBe(told);
});

test('the pages of a run are those it wrote, then those it showed; never the film’s own, nor one that failed', () => {
  // `b.html` is both written and shown but expected once, with its two writes; `d.html` was only
  // shown, so it has none. `e.png` is left out although its attachment says "page".
  const log: LogEntry[] = [
    ...['index.html', 'compositions/a.html', 'b.html', 'c.html'].map((path): LogEntry => ({
      kind: 'write',
      path,
      times: [1, 2],
    })),
    { kind: 'step', id: 's', name: 'Edit', target: '', file: 'c.html', startedAt: 3, failed: true },
  ];
  const attachments = ['b.html', 'd.html', 'e.png'].map((path) => ({ path, kind: 'page' }));
  expect(runPages({ log, messages: [{ attachments }] }).map(({ path, writes }) => `${path} ${writes}`)).toEqual([
    'b.html 2',
    'd.html 0',
  ]);
});

test('a need stands until what mends it is there', () => {
  // A repeated need is told once. `toString` is a name that plain objects inherit, so it must not
  // pass for a known need.
  const log = ['key', 'key', 'credits', 'toString'].map((need): LogEntry => ({ kind: 'zentrikKey', need, at: 1 }));
  const open = (key: Parameters<typeof runNeeds>[1]) => runNeeds(log, key).map(({ need }) => need);
  expect(open(null)).toEqual(['key', 'credits']);
  expect(open({ at: 'saved', last4: '1234', rejected: true })).toEqual(['key', 'credits']);
  expect(open({ at: 'saved', last4: '1234' })).toEqual(['credits']);
});

test('a correction stands where it was read, unless that was before all else', () => {
  const log: LogEntry[] = ['one', 'two', 'three'].map((text) => ({ kind: 'text', text }));
  // Only two of the three corrections were delivered, so "lost" stays out although it has a place.
  // An item without text would give false in the list below and fail the comparison.
  const feed = runFeed({
    log,
    startedAt: 0,
    steers: ['early', 'late', 'lost'],
    steersDelivered: 2,
    steerPlaces: { 0: 0, 1: 1, 2: 1 },
  });
  expect(feed.items.map((item) => 'text' in item && item.text)).toEqual(['one', 'late', 'two']);
});

const row = (id: string, more = {}): EngineRow => ({
  id,
  label: id,
  state: 'ready',
  installed: true,
  runnable: true,
  selected: false,
  ...more,
});
const later = Date.now() + 60_000;

test.each<{ why: string; failure: Partial<RunFailure>; held?: number; actions: string; says: RegExp }>([
  {
    why: 'a limit that is waited out',
    failure: { kind: 'usage-limit', resetsAt: later },
    held: later,
    actions: 'switch snooze-limit cancel-limit',
    says: /goes again by itself at .+ Or use another account now\.$/,
  },
  {
    why: 'a limit that is not',
    failure: { kind: 'usage-limit', resetsAt: later },
    actions: 'switch retry',
    says: /^It resets/,
  },
  {
    why: 'a limit without an end',
    failure: { kind: 'usage-limit' },
    actions: 'switch retry',
    says: /^Use another account now\.$/,
  },
  { why: 'audio', failure: { cause: 'audio' }, actions: 'fresh model', says: /its model can't take audio/ },
  { why: 'too old, of an unknown version', failure: { kind: 'too-old' }, actions: 'retry switch', says: /It broke/ },
  {
    why: 'full access',
    failure: { kind: 'needs-full-access', needsFullAccess: true },
    actions: 'fullAccess settings switch',
    says: /It broke/,
  },
])('the ways out of $why', ({ actions, failure, held, says }) => {
  // The failing agent "a" can add an account, which brings the words about another account; "b" is
  // the one that a switch leads to. `failure` is spread last, so its kind replaces "failed", while
  // the audio case keeps that kind and is decided by its cause.
  const copy = failureCopy(
    { kind: 'failed', engine: 'a', message: 'It broke.', ...failure },
    [row('a', { canAddAccount: true }), row('b')],
    held,
  );
  expect(copy.actions.map(({ kind }) => kind).join(' ')).toBe(actions);
  expect(copy.limit?.line ?? copy.sentence).toMatch(says);
});

test('versions are compared by their numbers', () => {
  // As plain text "2.10.0" would sort before "2.9.0". With a `need`, the same version is enough;
  // with only `have`, it must be newer.
  expect(
    ['2.9.0', '2.10.0', '2.11.0'].map((version) => fixesFailure(version, { have: '2.9.0', need: '2.10.0' })),
  ).toEqual([false, true, true]);
  expect(fixesFailure('2.9.0', { have: '2.9.0' })).toBe(false);
});

test('the tightest limit that still holds rules', () => {
  // At time 5 the third window, reset at 1, is over, so its 99 does not count. Of the two that
  // last until 9, the one at 80 leads with 20% left, and the other follows on the second line.
  const windows = [20, 80, 99].map((usedPercent, place) => ({
    label: `w${place}`,
    usedPercent,
    resetsAt: place < 2 ? 9 : 1,
  }));
  expect(usageLimitSummary({ windows }, 5)).toMatchObject({
    used: 80,
    low: false,
    label: expect.stringMatching(/^W1 limit · 20% left.*\nW0[^\n]*$/),
  });
  expect(usageLimitSummary({ windows: [], hitResetsAt: 7 }, 5)?.label).toMatch(/^Usage limit reached, resets/);
});
