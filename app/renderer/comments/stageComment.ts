import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import type { Film } from '../studio/film.ts';
import { commentDraftOf, isEmptyComment, type CommentDraft } from './commentDraft.ts';
import { anchorOf, rowOf } from './commentRows.ts';
import { takePointedStill } from './pointedStill.ts';

type CommentFacts = Pick<EditRow, 'still' | 'number' | 'comment'>;

/** What follows after a row is in the list: its picture, and its place in the project's comments. */
const preparing = new Map<string, Promise<void>>();
const facts = new Map<string, CommentFacts>();
/** One after another, so that their numbers follow the order in which they were made. */
let last: Promise<void> = Promise.resolve();

/** Puts what the person has pointed at among the lines of the next request. */
export function stageComment(film: Pick<Film, 'id' | 'path' | 'player'>): void {
  const store = commentDraftOf(film.path);
  const { draft, unfinished } = store.getState();
  if (!draft || isEmptyComment(draft)) return store.setState({ draft: null });
  // In the list first: from there on nothing can lose it.
  draftOf(film.path).setState(({ rows }) => ({ rows: [...rows, rowOf(draft)] }));
  store.setState({ draft: null, unfinished: [...unfinished, draft] });
  finishComments(film);
}

/** Also what an earlier page has left half done. */
export function finishComments(film: Pick<Film, 'id' | 'path' | 'player'>): void {
  const store = commentDraftOf(film.path);
  const rows = draftOf(film.path).getState().rows;
  for (const draft of store.getState().unfinished) {
    if (preparing.has(draft.id)) continue;
    const isWanted = rows.some(({ comment, id }) => id === draft.id && !comment);
    const done = () => {
      preparing.delete(draft.id);
      store.setState(({ unfinished }) => ({ unfinished: unfinished.filter(({ id }) => id !== draft.id) }));
    };
    last = last.then(() => (isWanted ? prepare(film, draft) : undefined)).finally(done);
    preparing.set(draft.id, last);
  }
}

/** The rows as they are once their pictures are there. */
export async function settleComments(rows: readonly EditRow[]): Promise<EditRow[]> {
  await Promise.all(rows.map(async ({ id }) => preparing.get(id)));
  return rows.map(withFacts);
}

export const isPreparing = (rows: readonly EditRow[]): boolean => rows.some(({ id }) => preparing.has(id));

/** A row that was taken to be sent, and comes back, has missed what was found out meanwhile. */
export const withFacts = (row: EditRow): EditRow => ({ ...row, ...facts.get(row.id) });

/** The person takes a line back: its comment goes too. */
export function removeRow(project: Folder, row: EditRow): void {
  draftOf(project).setState(({ rows }) => ({ rows: rows.filter(({ id }) => id !== row.id) }));
  const resolve = async () => {
    await preparing.get(row.id);
    const { comment } = withFacts(row);
    if (comment) await desktop.comments.setStatus(project, comment.threadId, 'resolved');
  };
  resolve().catch((failure: unknown) => console.warn('[comments]', failure));
}

/** Other words for a line that waits to be sent, in the project's comments too. */
export async function editCommentRow(project: Folder, row: EditRow, words: string): Promise<void> {
  await preparing.get(row.id);
  const { comment } = withFacts(row);
  if (comment) await desktop.comments.edit(project, comment.threadId, words);
  const { wordless: _wordless, ...said } = row;
  draftOf(project).setState(({ rows }) => ({
    rows: rows.map((one) => (one.id === row.id ? withFacts({ ...said, instruction: words }) : one)),
  }));
}

/** Whatever fails here, the row stands and can be sent: it holds the words, the moment and the drawing. */
async function prepare({ id, path, player }: Pick<Film, 'id' | 'path' | 'player'>, draft: CommentDraft) {
  const known: CommentFacts = {};
  const tell = () => {
    facts.set(draft.id, { ...known });
    draftOf(path).setState(({ rows }) => ({ rows: rows.map(withFacts) }));
  };
  try {
    known.still = await takePointedStill(id, player.store.getState().size, draft);
    tell();
  } catch (failure) {
    console.warn('[comment still]', failure);
  }
  try {
    const { threadId, number } = await desktop.comments.post(path, {
      anchor: anchorOf(draft),
      body: draft.words.trim(),
      staged: true,
      images: [...(known.still ? [known.still.path] : []), ...(draft.images ?? [])],
      ...(draft.element?.text && { elementText: draft.element.text.slice(0, 2_000) }),
    });
    known.comment = { threadId, ...(number !== undefined && { number }) };
    if (number !== undefined) known.number = number;
    tell();
  } catch (failure) {
    console.warn('[comments]', failure);
  }
}
