import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { updateCopies } from '../draft/fileCopies.ts';
import { storedByPath } from '../draft/storedByPath.ts';
import { hasWords } from '../references/wordsAndTools.ts';
import type { PathKeyed } from '../../frame/project/renames.ts';
import type { PenStroke } from './penStroke.ts';

/** The thing that was pressed, as it is found again in its file. */
export interface PointedElement {
  label: string;
  selector: string;
  id?: string;
  vnaId?: string;
  sourceFile?: ProjectPath;
  /** Pixels of the film. */
  box?: Box;
  /** When its clip begins. */
  start?: Seconds;
  text?: string;
}

/** What the person points at and has begun to say about it. */
export interface CommentDraft {
  id: string;
  time: Seconds;
  /** Where a stretch ends; a moment has none. */
  end?: Seconds;
  /** The scene that is shown alone; times are on its clock. */
  scene?: { path: ProjectPath; start: Seconds };
  /** Pixels of the film. */
  point?: Points[number];
  strokes: PenStroke[];
  /** The number of the timeline's row that it is about, as clips' files say it. */
  track?: number;
  element?: PointedElement;
  /** What a loop was drawn around, where that is more than one thing. */
  around?: { selector: string; label: string }[];
  /** As typed; files, people and moments in it are tokens. */
  words: string;
}

interface DraftState {
  draft: CommentDraft | null;
  /** In the list of the next request, and not yet photographed and numbered. */
  unfinished: CommentDraft[];
}

const drafts = storedByPath<DraftState>('vna-comment-draft', {
  read: ({ draft = null, unfinished = [] }) => ({
    draft: isWhole(draft) ? { ...draft, words: updateCopies(draft.words) } : null,
    unfinished: unfinished.filter(isWhole),
  }),
  write({ draft, unfinished }) {
    const begun = draft && !isEmptyComment(draft) ? draft : null;
    return begun || unfinished.length > 0 ? { draft: begun, unfinished } : undefined;
  },
});

/** One for each project. It outlives a reload and a look at another project. */
export const commentDraftOf = drafts.storeOf;

export const isEmptyComment = ({ strokes, words }: Pick<CommentDraft, 'strokes' | 'words'>): boolean =>
  !hasWords(words) && strokes.length === 0;

/** The same, about these things too; what was marked twice counts once. */
export function withThings(
  { around, element, ...draft }: CommentDraft,
  things: readonly PointedElement[],
): CommentDraft {
  const before = element ? [element] : (around ?? []);
  const all = [...new Map([...before, ...things].map((thing) => [thing.selector, thing])).values()];
  const [first, second] = all;
  if (!first) return draft;
  return second
    ? { ...draft, around: all.map(({ label, selector }) => ({ label, selector })) }
    : { ...draft, element: first };
}

export const commentDraftByPath: PathKeyed = { move: (from, { path }) => drafts.move(from, path), free: drafts.forget };

const isWhole = (draft: CommentDraft | null): draft is CommentDraft =>
  typeof draft?.time === 'number' &&
  typeof draft.words === 'string' &&
  Array.isArray(draft.strokes) &&
  draft.strokes.every(({ points }) => Array.isArray(points));
