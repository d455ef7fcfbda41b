/*
 * Checks how errors are sorted into old and new against a baseline, how an unknown baseline is put
 * into words, and how corrections reach an agent that asks for them. The table of cases changes
 * one field of the same error at a time, to show which fields make it another error. The last test
 * runs on a real job table and its controls, without an engine.
 */
import { expect, test } from 'vitest';
import { createJobControls } from '@vantora/runs/jobControls.ts';
import { createJobTable } from '@vantora/runs/jobTable.ts';
import { errorKey } from './findings.ts';
import { markTurn, turnLine, type TurnMark } from './markTurn.ts';

const error = { severity: 'error', code: 'overlap', message: 'Overlaps by 2.5 s', elementId: 'a', file: 'index.html' };
/**
 * This key is made without roots from a relative path, so a reported absolute path must be
 * shortened to "index.html" to match it.
 */
const baseline = { errors: new Set([errorKey(error)]), played: true };

test.each([
  { why: 'one that has moved to another line', now: { ...error, line: 90 }, turn: 'before' },
  { why: 'one whose numbers have changed', now: { ...error, message: 'Overlaps by 3 s' }, turn: 'before' },
  { why: 'one named by its whole path', now: { ...error, file: '/films/one/index.html' }, turn: 'before' },
  { why: 'the same on another element', now: { ...error, elementId: 'b' }, turn: 'new' },
  { why: 'the same in another file', now: { ...error, file: 'scene.html' }, turn: 'new' },
  { why: 'a warning', now: { ...error, severity: 'warning' }, turn: undefined },
])('$why counts as $turn', ({ now, turn }) => {
  // The finding stands in the report twice, at the top and in a section. Of the two roots,
  // `/films/one` leaves the shorter path, "index.html" instead of "one/index.html", and the
  // shorter one goes into the key.
  const marked = markTurn(baseline, { findings: [now], film: { findings: [now] } }, ['/films', '/films/one']);
  expect(marked).toMatchObject({ findings: [{ ...now }], film: { findings: [{ ...now }] } });
  // `toMatchObject` lets extra fields pass; this compares whole findings, so a warning that got a
  // `turn` would fail here.
  expect(
    [marked.findings, marked.film].flat().flatMap((one) => (one as { findings?: object[] }).findings ?? one),
  ).toEqual(Array(2).fill(turn ? { ...now, turn } : now));
  // Two copies of one error count as 1, since the counts are of distinct keys.
  expect(marked.turn).toMatchObject({ added: Number(turn === 'new'), before: Number(turn === 'before') });
});

test('what is not known is said', () => {
  const { turn } = markTurn({ unknown: 'different turn' }, { findings: [error] }, []);
  expect(turnLine(turn as TurnMark)).toContain('different turn');
});

test('an agent that asks gets each correction once, and again when the answer got lost', async () => {
  // The run's promise never settles, so the job does not finish while it is being steered.
  const table = createJobTable({ run: () => new Promise(() => {}), log: { record() {}, clear() {} } });
  const controls = createJobControls(table);
  const id = table.enqueue({ projectPath: '/films/one', instruction: 'x', engine: 'codex' });
  table.find(id)!.sessionId = 'session';
  await controls.steer(id, { text: 'make it blue' });
  const taken = controls.takeSteer(id);
  expect([taken?.text, controls.takeSteer(id)]).toEqual(['make it blue', null]);
  // What is given back waits again, and the next correction is joined to it after a blank line
  // instead of replacing it.
  taken!.giveBack();
  await controls.steer(id, { text: 'and larger' });
  expect(controls.takeSteer(id)?.text).toBe('make it blue\n\nand larger');
  expect(table.show(id)?.steersDelivered).toBe(2);
});
