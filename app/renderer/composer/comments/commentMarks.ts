import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { CommentStatus, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWords } from '../references/promptReference.ts';
import type { PenStroke } from './penStroke.ts';
import { endOf, lineOf, pointOf, strokesOf, timeOf } from './commentRows.ts';

/** A comment as it stands on the film's length, and on its picture. */
export interface CommentMark {
  key: string;
  number: number;
  at: Seconds;
  end?: Seconds;
  words: string;
  status: CommentStatus;
  /** The number of the timeline's row that it is about, as clips' files say it. */
  track?: number;
  /** Pixels of the film. */
  point?: Points[number] | undefined;
  strokes: readonly PenStroke[];
  /** Absent for one that has no place in the project's comments yet. */
  threadId?: string;
  /** Gone from the list, and still to be seen for a moment. */
  leaving?: true;
}

/** So long the person can see what an agent has just settled. Milliseconds. */
export const SETTLED_STAYS = 12_000;

/**
 * Comments that still ask for something, or were settled after `left`, in the order of the film. The `open` one keeps its
 * mark, on which its card hangs.
 */
export function commentMarks(
  threads: readonly CommentThread[],
  rows: readonly EditRow[],
  left: Epoch,
  open: string | null = null,
): CommentMark[] {
  const rowOf = new Map(rows.map((row) => [row.comment?.threadId ?? row.id, row]));
  const shown = threads.flatMap((thread): CommentMark[] => {
    const { anchor, body, followUps, id, number, status, statusAt } = thread;
    const at = timeOf(anchor);
    const isOver = status === 'resolved' || (status === 'addressed' && statusAt <= left);
    if (at === undefined || number === undefined || (isOver && id !== open)) return [];
    const end = endOf(anchor);
    const words = followUps.at(-1)?.body ?? body;
    const strokes = strokesOf(rowOf.get(id)?.mark) ?? lineOf(anchor);
    const point = pointOf(anchor);
    const track = anchor.kind === 'track' && { track: anchor.track };
    return [
      { key: id, threadId: id, number, at, words, status, point, strokes, ...(end !== undefined && { end }), ...track },
    ];
  });
  const next = 1 + Math.max(0, ...threads.map(({ number = 0 }) => number));
  const fresh = rows
    .filter(({ comment, moment, target }) => !comment && moment !== undefined && target?.kind !== 'words')
    // The log may know it a moment before its row does.
    .filter((row) => !threads.some(({ id }) => id === row.id))
    .map(({ id, instruction, mark, moment, target }, place): CommentMark => {
      const end = target?.kind === 'range' ? { end: target.end } : {};
      const track = target?.kind === 'slot' && { track: target.track };
      const drawn = { point: mark?.points[0], strokes: strokesOf(mark) ?? [] };
      return {
        key: id,
        number: next + place,
        at: moment!,
        words: plainWords(instruction),
        status: 'open',
        ...drawn,
        ...end,
        ...track,
      };
    });
  return [...shown, ...fresh].toSorted((one, other) => one.at - other.at || one.number - other.number);
}

/** Marks that would lie on one another share a place; the first of each group gives it. Those that leave stand alone. */
export function foldMarks(marks: readonly CommentMark[], nearest: Seconds): CommentMark[][] {
  const groups: CommentMark[][] = [];
  for (const mark of marks) {
    const last = groups.at(-1);
    if (last && !mark.leaving && mark.at - last[0]!.at < nearest) last.push(mark);
    else groups.push([mark]);
  }
  return groups;
}
