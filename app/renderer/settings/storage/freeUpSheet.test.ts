/*
 * Checks the rules of the sheet without a screen, by feeding events to the reducer and reading the
 * state that results. The cases cover late answers, the tick that has to precede a move, and the
 * filter that picks old projects.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test } from 'vitest';
import { canMove, closedSheet, freeUp, unopened, type FreeUpEvent } from './freeUpSheet.ts';

const old = [{ path: '/films/a', name: 'a', bytes: 5 }];
/**
 * Plays events in order from the closed sheet, so each test names just the steps that matter.
 */
const after = (...events: FreeUpEvent[]) => events.reduce(freeUp, closedSheet);

test('the list of the age that was picked last counts, in whatever order the answers come', () => {
  const state = after(
    { type: 'open', token: 1 },
    { type: 'pick', days: 30, token: 2 },
    { type: 'listed', token: 2, old },
    { type: 'listed', token: 1, old: [] },
  );
  // The late empty list with token 1 changed nothing, and the new list arrives without a tick.
  expect(state).toMatchObject({ days: 30, sheet: { at: 'listed', old, isSure: false } });
});

test.each([
  { why: 'not ticked', events: [], moves: false },
  { why: 'ticked', events: [{ type: 'sure', isSure: true }], moves: true },
  {
    why: 'another age was picked after the tick',
    moves: false,
    events: [
      { type: 'sure', isSure: true },
      { type: 'pick', days: 30, token: 2 },
      { type: 'listed', token: 2, old },
    ],
  },
] satisfies { why: string; events: FreeUpEvent[]; moves: boolean }[])('$why', ({ events, moves }) => {
  // Every case starts from a listed sheet with one project, so the tick alone decides.
  const state = after({ type: 'open', token: 1 }, { type: 'listed', token: 1, old }, ...events);
  expect(canMove(state)).toBe(moves);
  // The reducer has to refuse the move by itself, whatever a button allows.
  expect(freeUp(state, { type: 'move' }).isMoving).toBe(moves);
});

test('what was opened or changed lately stays, and so does what lies elsewhere', () => {
  // Fixed, so the result does not depend on the day of the run; 90 days earlier is 2026-04-01.
  const now = Date.parse('2026-06-30');
  const project = (path: string, openedAt: string, editedAt?: string) =>
    ({ path, openedAt, ...(editedAt && { editedAt: Date.parse(editedAt) }) }) as RecentProject;
  // The third was opened long ago but edited lately, and the last shares the letters "/films"
  // without lying in that folder.
  const projects = [
    project('/films/old', '2026-01-01'),
    project('/films/new', '2026-06-20'),
    project('/films/changed', '2026-01-01', '2026-06-20'),
    project('/films-2/old', '2026-01-01'),
  ];
  expect(unopened(projects, '/films', 90, now).map(({ path }) => path)).toEqual(['/films/old']);
});
