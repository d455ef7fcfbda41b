import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { timeOf } from '../../../composer/comments/commentRows.ts';
import { isResolved, type ReviewThread } from '../reviewFeed.ts';

/** An open note of a reviewer with its place in the film. */
export interface ReviewerMark {
  id: string;
  author: string;
  /** The first line of what they say. */
  line: string;
  at?: Seconds;
  /** In the film's own pixels: one point, or the line that they drew. */
  points: Points;
  /** The film is another one than they saw. */
  changed: boolean;
  comment: ReviewComment;
}

/** The number of the storyboard's picture that it is about; 0 for the film itself. */
const frameOf = ({ boardTarget }: ReviewComment): number => (boardTarget ? Number(boardTarget.frame) : 0);

interface MarkSettings {
  changedSince?: readonly string[];
  isOver?: (thread: ReviewThread) => boolean;
  frame?: number;
}

/** `film`: what it is drawn over now, be it the film or a picture of its storyboard. */
export function reviewerMarks(
  threads: readonly ReviewThread[],
  film: Size,
  { changedSince = [], frame = 0, isOver = isResolved }: MarkSettings = {},
): ReviewerMark[] {
  return threads.flatMap((thread) => {
    const { root } = thread;
    const { anchor, author, body, id, origin } = root;
    if (isOver(thread) || root.deleted || !anchor || frameOf(root) !== frame) return [];
    // A time on the storyboard is none of the film's.
    const at = frame === 0 ? timeOf(anchor) : undefined;
    const isDrawn = anchor.kind === 'region' && origin && origin.width > 0 && origin.height > 0;
    const points: Points = isDrawn
      ? anchor.points.map(([x, y]) => [(x / origin.width) * film.width, (y / origin.height) * film.height])
      : [];
    const changed = thread.older || changedSince.includes(origin?.versionId ?? '');
    return {
      ...{ id, author, line: body.split('\n', 1)[0]!, points, changed, comment: root },
      ...(at !== undefined && { at }),
    };
  });
}

/** Marks whose places would lie on one another share one. `placeOf`: in screen pixels. */
export function stackMarks(
  marks: readonly ReviewerMark[],
  placeOf: (mark: ReviewerMark) => Points[number],
  nearest: number,
): ReviewerMark[][] {
  const stacks: ReviewerMark[][] = [];
  for (const mark of marks) {
    const [x, y] = placeOf(mark);
    const near = stacks.find(([first]) => {
      const [left, top] = placeOf(first!);
      return Math.hypot(x - left, y - top) < nearest;
    });
    if (near) near.push(mark);
    else stacks.push([mark]);
  }
  return stacks;
}
