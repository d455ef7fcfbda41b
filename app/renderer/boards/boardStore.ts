import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { bindChatHost } from '../frame/hosts/hosts.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { currentProject } from '../frame/project/projectSession.ts';
import { failureSentence } from '../frame/reports.ts';
import type { Film } from '../studio/film.ts';
import { changeTabs } from '../studio/tabs/stageTabs.ts';
import { addFrameNotes, notAdded } from './frameRow.ts';
import { BOARD, readBoard, type Board } from './readBoard.ts';

export const BOARD_TAB = 'storyboard';

interface BoardState {
  board: Board | null;
  /** The numbers of the pictures that are not as they were before its file was last written. */
  changed: readonly number[];
  /** Grows with each change of its file: its pictures are taken anew. */
  revision: number;
  /** The picture that is shown alone, by its place; null: all of them. */
  at: number | null;
  playing: boolean;
}

const none: BoardState = { board: null, changed: [], revision: 0, at: null, playing: false };

export const useBoard = create<BoardState>(() => none);

/** Goes to a picture. The last one is followed by none. */
export function showFrame(at: number | null): void {
  const last = (useBoard.getState().board?.frames.length ?? 0) - 1;
  useBoard.setState({ at: at === null ? null : Math.min(Math.max(at, 0), last) });
}

const showBoard = (project: Folder) =>
  changeTabs(project, ({ dotted, kinds }) => ({
    kinds: kinds.includes(BOARD_TAB) ? kinds : [BOARD_TAB, ...kinds],
    dotted: dotted.filter((kind) => kind !== BOARD_TAB),
    picked: BOARD_TAB,
  }));

bindChatHost({ storyboard: { handles: (path) => path === BOARD, open: showBoard } });

/** Keeps the board's tab: there while the project has one, shown when an agent has just made it, dotted when it has changed. */
export function followBoard({ id, path }: Pick<Film, 'id' | 'path'>): () => void {
  let newest = 0;
  const turned = new AbortController();

  async function read(isWritten: boolean) {
    const own = ++newest;
    const answer = await fetch(projectAddress(id, 'files', BOARD, { optional: 1 }), {
      signal: AbortSignal.timeout(60_000),
    });
    const { content } = answer.ok ? ((await answer.json()) as { content?: string }) : {};
    if (own !== newest) return;
    const board = content ? readBoard(content) : null;
    const { at, board: before, revision } = useBoard.getState();
    const isThere = board !== null && at !== null && at < board.frames.length;
    const changed = before
      ? (board?.frames ?? []).filter(({ markup, number }) => before.frames[number - 1]?.markup !== markup)
      : [];
    useBoard.setState({
      board,
      changed: changed.map(({ number }) => number),
      revision: revision + 1,
      at: isThere ? at : null,
      playing: false,
    });
    if (!board)
      changeTabs(path, ({ kinds, picked }) => ({
        kinds: kinds.filter((kind) => kind !== BOARD_TAB),
        picked: picked === BOARD_TAB ? null : picked,
      }));
    else if (isWritten && !before) showBoard(path);
    else
      changeTabs(path, ({ dotted, kinds, picked }) => ({
        kinds: kinds.includes(BOARD_TAB) ? kinds : [BOARD_TAB, ...kinds],
        dotted: isWritten && picked !== BOARD_TAB ? [...new Set([...dotted, BOARD_TAB])] : dotted,
      }));
  }
  /** Whoever turns to the message has said what they wanted to say on the pictures. */
  function turn({ target }: Event) {
    const { board } = useBoard.getState();
    if (!board || !(target instanceof Element) || !target.closest('[data-composer]')) return;
    addFrameNotes({ id, path }, board).catch((failure: unknown) =>
      noticeChannel('agent').showNotice(failureSentence(failure, notAdded), 'error'),
    );
  }

  const warn = (failure: unknown) => console.warn('[board]', failure);
  read(currentProject()?.boardFirst === true).catch(warn);
  window.addEventListener('focusin', turn, { signal: turned.signal });
  const stop = desktop.watcher.onChange(({ files, projectPath }) => {
    if (projectPath === path && files.some((file) => file.toLowerCase() === BOARD)) read(true).catch(warn);
  });
  return () => {
    stop();
    turned.abort();
    newest = Infinity;
    useBoard.setState(none);
  };
}
