/*
 * Checks the column's sentences and number chips as plain values, without rendering anything. One
 * table holds what a function gave beside what is expected, and a single assertion compares each
 * pair with `toEqual`. The constants above the table are neutral inputs, so that a row spells out
 * only the values it is about.
 */
import { expect, test } from 'vitest';
import { planningConsentLine } from '../clips/consentLine.ts';
import { gradeResultLine } from './madeSummary.ts';
import { peopleLine } from './peopleLine.ts';
import { blendLine, cutSummaryChips, noiseHint, restyleNote, syncLine, versionCompareChips } from './toolLines.ts';

/**
 * All counts are zero, and `cutSummaryChips` leaves zeros out, so only what a row overrides can
 * show up as a chip.
 */
const summary = { ums: 0, mutedUms: 0, mutedFillers: 0, restarts: 0, fillers: 0, pauses: 0, removed: 0 };
/**
 * Joins number and word into one string and drops `good`. The row on shorter versions compares
 * whole chips instead, because there the flag matters.
 */
const chips = (more: Partial<typeof summary>) =>
  cutSummaryChips({ ...summary, ...more }).map(({ n, word }) => `${n} ${word}`);
/**
 * Nothing blended and nothing hard makes a total of 0, which gives no sentence at all. `as const`
 * keeps the state a literal, as the typed parameter needs.
 */
const blended = { state: 'done', entryId: null, blended: 0, hardSame: 0 } as const;
const settings = { style: 'calm', silence: 'faster', fillers: 'cut' } as const;

// The functions run while this table is being built, so one that throws stops the whole file from
// loading and not just its own row. The numbers sit on the edges of the rules: 0.04 ms is lifted
// to 0.1, a drift of 2 ppm is 2 × 3.6 = 7.2 ms an hour, and 20 s at a pace of 0.1 would round to 0
// minutes but is told as 1.
test.each<[why: string, told: unknown, expected: unknown]>([
  [
    'a small drift is not told',
    syncLine({ seconds: 65, fps: 29.97003, syncMs: 0.04, ppm: 0.8 }),
    '1 min at 29.97 fps · lined up to 0.1 ms',
  ],
  [
    'a drift below 10 ms has a decimal',
    syncLine({ seconds: 60, fps: 25, ppm: -2 }),
    '1 min at 25 fps · its clock drifts 7.2 ms an hour',
  ],
  [
    'a larger one has none',
    syncLine({ seconds: 60, fps: 25, ppm: 5 }),
    '1 min at 25 fps · its clock drifts 18 ms an hour',
  ],
  ['nothing blended and nothing to say', blendLine(blended), ''],
  [
    'one join stays hard',
    blendLine({ ...blended, blended: 3, hardSame: 1, hardMoved: 1 }),
    'Blended 3 of 4 joins in one framing; 1 stays hard where the subject moves.',
  ],
  ['cleaning takes a minute at least', noiseHint('clean', 20, 0.1).includes('About 1 min'), true],
  ['nothing is known of the pace', noiseHint('clean', 20, undefined, 'Mac').includes('on a busy Mac'), true],
  [
    'one of each, and next to nothing removed',
    chips({ ums: 1, restarts: 1, removed: 0.4 }),
    ['1 um', '1 false start or filler', 'under a second removed'],
  ],
  [
    'a shorter version is a better one',
    versionCompareChips({ seconds: 100, pauses: 3 }, { seconds: 60, summary: { pauses: 2 } }),
    [
      { n: '40 s', word: 'shorter', good: true },
      { n: '1', word: 'fewer pause trimmed' },
    ],
  ],
  [
    'the style is told before the pauses',
    restyleNote(settings, { ...settings, style: 'quick', silence: 'off' }),
    'Restyled from Calm to Quick.',
  ],
  ['nothing is different', restyleNote(settings, settings), null],
  ['people without a name are others', peopleLine(['Ana', '', 'Ben'], 3), 'Ana, Ben and 1 other on 3 cameras.'],
  ['nobody has a name', peopleLine([], 1), '1 camera.'],
  [
    'one camera was graded',
    gradeResultLine({ cameras: 1, asShot: 0, entryId: null, byCamera: [{ camera: 'A', graded: true, reason: null }] }),
    'The camera is graded. Ask in the chat to change it.',
  ],
  [
    'no camera was shot flat',
    gradeResultLine({ cameras: 2, asShot: 2, entryId: null }),
    "These cameras weren't shot flat, so they stay as shot. Pick a look to grade them anyway.",
  ],
  [
    'an agent that cannot plan',
    planningConsentLine('codex'),
    "Your agent cannot plan clips; they are picked from the cut's words instead.",
  ],
])('%s', (_why, told, expected) => expect(told).toEqual(expected));
