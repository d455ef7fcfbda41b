import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isEmptyComment } from '../composer/comments/commentDraft.ts';
import type { PenStroke } from '../composer/comments/penStroke.ts';
import { updateCopies } from '../composer/draft/fileCopies.ts';
import { storedByPath } from '../composer/draft/storedByPath.ts';
import type { PathKeyed } from '../frame/project/renames.ts';

/** What is drawn and said about one picture, until it goes into the message. */
export interface FrameDraft {
  id: string;
  /** The number of the picture. */
  frame: number;
  /** Pixels of the board. */
  strokes: PenStroke[];
  point?: Points[number];
  words: string;
}

interface FrameDrafts {
  /** At most one for each picture. */
  drafts: readonly FrameDraft[];
}

const stored = storedByPath<FrameDrafts>('vna-frame-drafts', {
  read: ({ drafts = [] }) => ({
    drafts: drafts.filter(isWhole).map((draft) => ({ ...draft, words: updateCopies(draft.words) })),
  }),
  write({ drafts }) {
    const begun = drafts.filter((draft) => !isEmptyComment(draft));
    return begun.length > 0 ? { drafts: begun } : undefined;
  },
});

/** They outlive a reload and a look at other pictures. */
export const frameDraftsOf = stored.storeOf;

export const frameDraftsByPath: PathKeyed = { move: (from, { path }) => stored.move(from, path), free: stored.forget };

export const draftOn = (drafts: readonly FrameDraft[], frame: number): FrameDraft | undefined =>
  drafts.find((draft) => draft.frame === frame);

/** Begins one where there is none. */
export function changeFrameDraft(project: Folder, frame: number, change: Partial<FrameDraft> = {}): void {
  frameDraftsOf(project).setState(({ drafts }) => {
    const own = draftOn(drafts, frame) ?? { id: crypto.randomUUID(), frame, strokes: [], words: '' };
    const others = drafts.filter((draft) => draft !== own && !isEmptyComment(draft));
    return { drafts: [...others, { ...own, ...change }] };
  });
}

export function dropFrameDraft(project: Folder, dropped: FrameDraft): void {
  frameDraftsOf(project).setState(({ drafts }) => ({ drafts: drafts.filter(({ id }) => id !== dropped.id) }));
}

const isWhole = (draft: FrameDraft): boolean =>
  typeof draft.frame === 'number' &&
  typeof draft.words === 'string' &&
  Array.isArray(draft.strokes) &&
  draft.strokes.every(({ points }) => Array.isArray(points));
