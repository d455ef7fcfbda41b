import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../draft/draftStore.ts';
import { copiesIn, copyEnded, isCopying, settleCopies, updateCopies } from '../draft/fileCopies.ts';
import { pillKeyOf, plainWords, referencesOf, withoutPill } from '../references/promptReference.ts';
import { splitAbilities } from '../references/wordsAndTools.ts';
import { track } from '../../frame/reports.ts';
import type { Film } from '../../studio/film.ts';
import { commentDraftOf, isEmptyComment, type CommentDraft } from './commentDraft.ts';
import { anchorOf, rowOf } from './commentRows.ts';
import { takePointedStill } from './pointedStill.ts';

type CommentFacts = Pick<EditRow, 'still' | 'number' | 'comment'>;
/** Of the person's own in one comment. The log takes 20, among them the frame that was pointed at. */
export const MOST_PICTURES = 12;

export const picturesIn = (words: string) => referencesOf(words, 'file').filter(({ kind }) => kind === 'image');

/** The words without the pictures that are too many; the same ones where none is. */
export function withFewPictures(words: string): string {
  return picturesIn(words)
    .slice(MOST_PICTURES)
    .reduce((left, image) => withoutPill(left, pillKeyOf(image)), words);
}

type OpenFilm = Pick<Film, 'id' | 'path' | 'player'>;

/** What follows after a row is in the list: its picture, and its place in the project's comments. */
const preparing = new Map<string, Promise<void>>();
const facts = new Map<string, CommentFacts>();
/** One after another, so that their numbers follow the order in which they were made. */
let last: Promise<void> = Promise.resolve();

/** Puts what the person has pointed at among the lines of the next request. */
export function stageComment(film: OpenFilm): void {
  const store = commentDraftOf(film.path);
  const { draft, unfinished } = store.getState();
  if (!draft || isEmptyComment(draft)) return store.setState({ draft: null });
  // In the list first: from there on nothing can lose it.
  draftOf(film.path).setState(({ rows }) => ({ rows: [...rows, rowOf(draft)] }));
  store.setState({ draft: null, unfinished: [...unfinished, draft] });
  track('inline_sent:comment');
  finishComments(film);
}

/**
 * Gives new comments their pictures and their place in the project's log, also those that a closed page has left half
 * done. Each has its row's id in the log, so doing it twice does no harm.
 */
export function finishComments(film: OpenFilm): void {
  const store = commentDraftOf(film.path);
  const rows = draftOf(film.path).getState().rows;
  for (const draft of store.getState().unfinished) {
    if (preparing.has(draft.id)) continue;
    const row = rows.find(({ comment, id }) => id === draft.id && !comment);
    last = last.then(async () => {
      const isDone = !row || (await prepare(film, draft, row));
      preparing.delete(draft.id);
      if (isDone) store.setState(({ unfinished }) => ({ unfinished: unfinished.filter(({ id }) => id !== draft.id) }));
    });
    preparing.set(draft.id, last);
  }
}

/** The rows as they are once their pictures and files are there. */
export function settleComments(rows: readonly EditRow[]): Promise<EditRow[]> {
  return Promise.all(
    rows.map(async (row) => {
      await preparing.get(row.id);
      await settleCopies(textsOf(row));
      return withFacts(row);
    }),
  );
}

const textsOf = ({ instruction, note = '' }: EditRow) => instruction + note;

export const isPreparing = (rows: readonly EditRow[]): boolean =>
  rows.some((row) => preparing.has(row.id) || isCopying(textsOf(row)));

/** A row that was taken to be sent, and comes back, has missed what was found out meanwhile. */
export function withFacts(row: EditRow): EditRow {
  const { instruction, note } = row;
  return {
    ...facts.get(row.id),
    ...row,
    instruction: updateCopies(instruction),
    ...(note && { note: updateCopies(note) }),
  };
}

/** Brings the rows up to date, once the files that `words` name have arrived. */
export async function updateRows(project: Folder, words = ''): Promise<void> {
  await Promise.all(copiesIn(words).map(copyEnded));
  draftOf(project).setState(({ rows }) => ({ rows: rows.map(withFacts) }));
}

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

/** Other words for a line that waits to be sent. The line has them at once, whatever the project's comments answer. */
export async function editCommentRow(project: Folder, row: EditRow, words: string): Promise<void> {
  const edit = ({ comment, wordless: _wordless, ...said }: EditRow): EditRow => ({
    ...said,
    instruction: words,
    ...(comment && { comment: { ...comment, edited: true } }),
  });
  draftOf(project).setState(({ rows }) => ({ rows: rows.map((one) => (one.id === row.id ? edit(one) : one)) }));
  await Promise.all([preparing.get(row.id), updateRows(project, words)]);
  const { comment } = withFacts(row);
  if (comment) await editComment(project, comment.threadId, words);
}

export async function editComment(project: Folder, threadId: string, words: string): Promise<void> {
  const { body, tools } = commentOf(updateCopies(words));
  await desktop.comments.edit(project, threadId, body, tools);
}

/** What the project's comments keep of words with pills. */
function commentOf(words: string) {
  return {
    body: plainWords(splitAbilities(words).words).trim(),
    tools: referencesOf(words, 'ability').map(({ id }) => id),
    images: referencesOf(words, 'file').flatMap(({ kind, path }) => (kind === 'image' ? [path] : [])),
  };
}

/**
 * Answers whether it has its place in the log. Whatever fails here, the row stands and can be sent: it holds the words,
 * the moment and the drawing.
 */
async function prepare({ id, path, player }: OpenFilm, draft: CommentDraft, row: EditRow): Promise<boolean> {
  const warn = (failure: unknown): undefined => {
    console.warn('[comments]', failure);
  };
  const still = row.still ?? (await takePointedStill(id, player.store.getState().size, draft).catch(warn));
  facts.set(draft.id, { ...(still && { still }) });
  await updateRows(path, draft.words);
  const { body, images, tools } = commentOf(updateCopies(draft.words));
  const posted = await desktop.comments
    .post(path, {
      id: draft.id,
      anchor: anchorOf(draft),
      body,
      staged: true,
      images: [...(still ? [still.path] : []), ...images.slice(0, MOST_PICTURES)],
      ...(tools.length > 0 && { tools }),
      ...(draft.element?.text && { elementText: draft.element.text.slice(0, 2_000) }),
    })
    .catch(warn);
  if (!posted) return false;
  const { number, threadId } = posted;
  facts.set(draft.id, { ...(still && { still }), number, comment: { threadId, number } });
  await updateRows(path);
  return true;
}
