/*
 * Holds the rules of the sheet that frees space, as pure functions without any desktop calls. The
 * sheet goes from closed to reading to listed, and a token ties an answer to the question that it
 * belongs to. canMove is the one condition for a move and serves both the reducer and the button.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

export const ages = [30, 90, 180] as const;
export type Age = (typeof ages)[number];

export interface OldProject {
  path: Folder;
  name: string;
  bytes: number;
}

export interface FreeUpState {
  /**
   * The list and the tick exist together or not at all, so a tick cannot survive the list that it
   * was given for.
   */
  sheet: { at: 'closed' } | { at: 'reading'; token: number } | { at: 'listed'; old: OldProject[]; isSure: boolean };
  days: Age;
  isMoving: boolean;
  /** How the last move ended. */
  moved?: string | undefined;
  problem?: string | undefined;
}

export type FreeUpEvent =
  | { type: 'open'; token: number }
  | { type: 'pick'; days: Age; token: number }
  | { type: 'listed'; token: number; old: OldProject[] }
  | { type: 'read-failed'; token: number; problem: string }
  | { type: 'sure'; isSure: boolean }
  | { type: 'cancel' }
  | { type: 'move' }
  | { type: 'moved'; moved?: string | undefined; problem?: string | undefined };

export const closedSheet: FreeUpState = { sheet: { at: 'closed' }, days: 90, isMoving: false };

/** Only the answer to the latest question counts, and nothing moves that the person has not ticked. */
export function freeUp(state: FreeUpState, event: FreeUpEvent): FreeUpState {
  const { sheet } = state;
  // Fails once the sheet was closed, has its list or waits for a newer token: waiting for 2, an
  // answer with 1 is dropped.
  const isAnswer = 'token' in event && sheet.at === 'reading' && sheet.token === event.token;
  switch (event.type) {
    case 'open':
      // Keeps the chosen age but clears how the last move ended.
      return { ...closedSheet, days: state.days, sheet: { at: 'reading', token: event.token } };
    case 'pick':
      return { ...state, days: event.days, problem: undefined, sheet: { at: 'reading', token: event.token } };
    case 'listed':
      // Each new list starts without the tick.
      return isAnswer ? { ...state, sheet: { at: 'listed', old: event.old, isSure: false } } : state;
    case 'read-failed':
      // The sheet stays in 'reading', so picking an age asks again.
      return isAnswer ? { ...state, problem: event.problem } : state;
    case 'sure':
      return sheet.at === 'listed' ? { ...state, sheet: { ...sheet, isSure: event.isSure } } : state;
    case 'cancel':
      // A read still under way finds the sheet closed and is ignored.
      return sheet.at === 'closed' ? state : { ...state, problem: undefined, sheet: { at: 'closed' } };
    case 'move':
      return canMove(state) ? { ...state, isMoving: true } : state;
    case 'moved':
      // Closes the sheet and ends isMoving after success and failure alike.
      return { ...closedSheet, days: state.days, moved: event.moved, problem: event.problem };
  }
}

export const canMove = ({ isMoving, sheet }: FreeUpState): boolean =>
  sheet.at === 'listed' && sheet.isSure && sheet.old.length > 0 && !isMoving;

const dayMs = 86_400_000;

/** Those of a folder that were neither opened nor changed for so long. */
export function unopened(projects: readonly RecentProject[], folder: Folder, days: number, now: number) {
  // Exactly this old is not old enough, as the comparison below is strict.
  const since = now - days * dayMs;
  // The later of opening and editing counts. A missing edit time is 0 and never wins, while an
  // unreadable opening date counts as now and so keeps the project off the list.
  return projects.filter(
    ({ editedAt = 0, folderGone, openedAt, path }) =>
      !folderGone && isInside(path, folder) && Math.max(Date.parse(openedAt) || now, editedAt) < since,
  );
}

/**
 * The rest of the path has to begin with a slash: for /films, /films-2/old leaves "-2/old" and is
 * outside. A slash at the folder's end is cut before counting, so /films/ accepts /films/old as
 * well.
 */
const isInside = (path: string, folder: string) =>
  path.startsWith(folder) && /^[\\/]/.test(path.slice(folder.replace(/[\\/]$/, '').length));
