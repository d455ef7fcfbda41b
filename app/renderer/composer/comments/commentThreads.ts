import type { CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { draftOf } from '../draft/draftStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import type { Film } from '../../studio/film.ts';
import type { CommentMark } from './commentMarks.ts';
import { rowOfThread } from './commentRows.ts';
import { finishComments } from './stageComment.ts';

/** Where a comment has a mark of its own. */
export type MarkPlace = 'bar' | 'ruler' | 'track' | 'picture';

interface CommentList {
  threads: readonly CommentThread[];
  /** Why there are none, in a sentence. */
  failed: string | null;
  /** What was lost of them, by the log's own names. */
  notices: readonly string[];
  /** The one whose card is open. */
  open: string | null;
  /** At which of its marks. */
  openAt: MarkPlace;
  /** The one under the pointer in a list: the picture shows where it is. */
  hovered: string | null;
}

const none: CommentList = { threads: [], failed: null, notices: [], open: null, openAt: 'bar', hovered: null };

/** The comments of the open project. */
export const useComments = create<CommentList>(() => none);

export function openComment(
  { player, show }: Pick<Film, 'player' | 'show'>,
  { at, key }: Pick<CommentMark, 'at' | 'key'>,
  openAt: MarkPlace = 'bar',
): void {
  // Its moment is one of the whole film.
  show(null);
  player.pause();
  player.seek(at);
  useComments.setState({ open: key, openAt });
}

/** Projects whose unsent comments this page has looked for: once, or a line taken back would return. */
const restaged = new Set<Folder>();

/** Keeps the list true while a film is open, and takes up what no agent has had yet. */
export function followComments(film: Pick<Film, 'id' | 'path' | 'player'>): () => void {
  const { path } = film;
  let newest = 0;

  async function load() {
    const own = ++newest;
    try {
      const { notices, threads, unsent } = await desktop.comments.list(path);
      if (own !== newest) return;
      useComments.setState({ threads, notices, failed: null });
      settleRows(path, threads);
      if (restaged.has(path)) return;
      restaged.add(path);
      restage(
        path,
        threads.filter(({ id }) => unsent.includes(id)),
      );
    } catch (failure) {
      console.warn('[comments] could not list threads', failure);
      if (own === newest) useComments.setState({ failed: failureSentence(failure) });
    }
  }

  finishComments(film);
  void load();
  const stop = desktop.comments.onChanged(({ projectPath }) => {
    if (projectPath === path) void load();
  });
  return () => {
    stop();
    newest = Infinity;
    useComments.setState(none);
  };
}

function restage(project: Folder, threads: readonly CommentThread[]) {
  const { editing, rows } = draftOf(project).getState();
  const known = new Set([...rows, ...(editing?.aside.rows ?? [])].map(({ comment, id }) => comment?.threadId ?? id));
  const missing = threads.filter(({ id }) => !known.has(id));
  if (missing.length > 0) draftOf(project).setState({ rows: [...rows, ...missing.map(rowOfThread)] });
}

/** It asks for something again, and goes with the next message. */
export async function reopenComment(project: Folder, thread: CommentThread): Promise<void> {
  if (await desktop.comments.reopen(project, thread.id, { staged: true })) restage(project, [thread]);
}

/** A line whose comment was sent or settled in another window has nothing left to ask. */
function settleRows(project: Folder, threads: readonly CommentThread[]) {
  const over = new Set(threads.filter(({ status }) => status !== 'open').map(({ id }) => id));
  const { rows } = draftOf(project).getState();
  const left = rows.filter(({ comment }) => !comment || !over.has(comment.threadId));
  if (left.length < rows.length) draftOf(project).setState({ rows: left });
}
