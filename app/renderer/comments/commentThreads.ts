import type { CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { draftOf } from '../composer/draft/draftStore.ts';
import { failureSentence } from '../frame/reports.ts';
import type { Film } from '../studio/film.ts';
import type { CommentMark } from './commentMarks.ts';
import { rowOfThread } from './commentRows.ts';
import { finishComments, isPreparing } from './stageComment.ts';

interface CommentList {
  threads: readonly CommentThread[];
  /** Why there are none, in a sentence. */
  failed: string | null;
  /** The one whose card is open. */
  open: string | null;
}

const none: CommentList = { threads: [], failed: null, open: null };

/** The comments of the open project. */
export const useComments = create<CommentList>(() => none);

export function openComment(
  { player, show }: Pick<Film, 'player' | 'show'>,
  { at, key }: Pick<CommentMark, 'at' | 'key'>,
): void {
  // Its moment is one of the whole film.
  show(null);
  player.pause();
  player.seek(at);
  useComments.setState({ open: key });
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
      const { threads, unsent } = await desktop.comments.list(path);
      if (own !== newest) return;
      useComments.setState({ threads, failed: null });
      settleRows(path, threads);
      if (restaged.has(path)) return;
      restaged.add(path);
      const { rows } = draftOf(path).getState();
      if (isPreparing(rows)) return;
      const known = new Set(rows.map(({ comment }) => comment?.threadId));
      const missing = threads.filter(({ id }) => unsent.includes(id) && !known.has(id));
      if (missing.length > 0)
        draftOf(path).setState((draft) => ({ rows: [...draft.rows, ...missing.map(rowOfThread)] }));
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

/** A line whose comment was sent or settled in another window has nothing left to ask. */
function settleRows(project: Folder, threads: readonly CommentThread[]) {
  const over = new Set(threads.filter(({ status }) => status !== 'open').map(({ id }) => id));
  const { rows } = draftOf(project).getState();
  const left = rows.filter(({ comment }) => !comment || !over.has(comment.threadId));
  if (left.length < rows.length) draftOf(project).setState({ rows: left });
}
