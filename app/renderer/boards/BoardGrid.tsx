/*
 * Shows a board as a grid of cards and lays over each picture what is drawn or noted on it but not
 * yet sent. BoardGrid reads the staged rows of the film once and hands them to the cards, where
 * notesOn picks those of one frame. A drawing still in progress comes from a separate store, which
 * each card reads for itself. The drawings, files and marker of a frame are exported as parts that
 * take the same frame and rows.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { useStore } from 'zustand';
import { DrawnLines } from '../comments/DrawnLines.tsx';
import { strokesOf } from '../composer/comments/commentRows.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { openRow } from '../composer/staged/openRow.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { showFrame, useBoard } from './boardStore.ts';
import { FramePicture } from './FramePicture.tsx';
import { draftOn, frameDraftsOf } from './frameDraft.ts';
import { notesOn } from './frameRow.ts';
import type { Board, BoardFrame } from './readBoard.ts';
import { useFrameDrop } from './useFrameDrop.ts';

/** All pictures of the board. */
export function BoardGrid({ board }: { board: Board }) {
  const rows = useStore(draftOf(useFilm().path), (draft) => draft.rows);
  return (
    <ol
      data-step-board
      className="grid h-full content-start gap-3 overflow-y-auto p-1"
      style={{ gridTemplateColumns: 'repeat(auto-fill, minmax(max(168px, 22%), 1fr))' }}
    >
      {board.frames.map((frame) => (
        <BoardCard key={frame.number} board={board} frame={frame} rows={rows} />
      ))}
    </ol>
  );
}

/**
 * Pressing the card calls showFrame with one less than the frame's number, so card 3 asks for 2.
 */
function BoardCard({ board, frame, rows }: { board: Board; frame: BoardFrame; rows: readonly EditRow[] }) {
  // The unfinished drawing is scaled to the board's size, whereas staged drawings are scaled to
  // the still they were made on.
  const held = useStore(frameDraftsOf(useFilm().path), ({ drafts }) => draftOn(drafts, frame.number));
  const drop = useFrameDrop(frame);
  // A frame without markup reads "Not sketched yet" even when it is listed as changed; the change
  // is mentioned only where there is a sketch.
  const isChanged = useBoard(({ changed }) => changed.includes(frame.number));
  const { number, title } = frame;
  // The marker is a sibling of the card's button, not its child: buttons must not be nested, and a
  // press on the marker must not also show the frame. The list item is positioned, so the marker
  // sits in its corner.
  return (
    <li {...drop} className="relative min-w-0 rounded-[8px] data-drop-over:ring-2 data-drop-over:ring-accent">
      <button
        type="button"
        data-board-card={number}
        onClick={() => showFrame(number - 1)}
        className="group flex w-full flex-col gap-1.5 text-left text-tool"
      >
        <span
          className="relative block w-full overflow-hidden rounded-[8px] transition-[filter] group-hover:brightness-110"
          style={{ aspectRatio: `${board.width} / ${board.height}` }}
        >
          <FramePicture frame={frame} look="card" />
          <FrameDrawings frame={frame} rows={rows} />
          {held && <DrawnLines film={board} strokes={held.strokes} quiet />}
        </span>
        <span className="flex min-w-0 gap-1.5 px-0.5 pb-1">
          <b className="figures text-ink-3">{number}</b>
          <span className="truncate">{title || 'Untitled frame'}</span>
          {(isChanged || !frame.markup) && (
            <span className="ml-auto flex-none text-ink-3">
              {frame.markup ? 'Changed in this version' : 'Not sketched yet'}
            </span>
          )}
        </span>
      </button>
      <NoteMarker frame={frame} rows={rows} />
    </li>
  );
}

/** What was drawn on a picture and waits to be sent, in the pixels of its still. */
export function FrameDrawings({ frame: { number }, rows }: { frame: BoardFrame; rows: readonly EditRow[] }) {
  // A row needs both a still and strokes to be drawn; without the still there is no size to scale
  // the strokes by. Rows that carry only a note or a file add nothing here.
  return notesOn(rows, number).rows.map(
    ({ id, mark, still }) =>
      still && mark?.strokes && <DrawnLines key={id} film={still} strokes={strokesOf(mark) ?? []} quiet />,
  );
}

/** The files that go with a picture into the next request. */
export function FrameFiles({ frame: { number }, rows }: { frame: BoardFrame; rows: readonly EditRow[] }) {
  // Rows without a file drop out, and the row's id is kept as the key because two files may share
  // a name.
  const files = notesOn(rows, number).rows.flatMap(({ file, id }) => (file ? [{ id, name: file.name }] : []));
  if (files.length === 0) return null;
  // The list lets presses through to what lies beneath, and keeps clear of the right corner where
  // NoteMarker sits. Being absolute, it needs a positioned parent.
  return (
    <ul data-frame-files className="pointer-events-none absolute top-1.5 right-16 left-1.5 flex flex-wrap gap-1">
      {files.map(({ id, name }) => (
        <li
          key={id}
          data-frame-file={name}
          className="flex h-mini max-w-48 items-center gap-1 rounded-pill bg-solid px-1.5 text-micro text-on-solid"
        >
          <Icon name="link" size={11} />
          <span className="truncate">{name}</span>
        </li>
      ))}
    </ul>
  );
}

/** What waits to be sent about a picture; a press opens the newest of it beside the message. */
export function NoteMarker({ frame: { number }, rows }: { frame: BoardFrame; rows: readonly EditRow[] }) {
  const { path } = useFilm();
  // The list is renamed to own, since rows already means those of the whole film.
  const { count, kind, newest, rows: own } = notesOn(rows, number);
  if (!newest) return null;
  // The number appears only from two upwards: one row shows just the icon, three show the icon and
  // 3. The tooltip has a line for each row, its note or, where that is null or undefined, its
  // label.
  return (
    <button
      type="button"
      aria-label={`Open the ${kind} on frame ${number}`}
      title={own.map(({ label, note }) => note ?? label).join('\n')}
      onClick={() => openRow(path, newest.id)}
      className="figures absolute top-1.5 right-1.5 flex h-mini items-center gap-1 rounded-pill bg-solid px-1.5 text-micro font-strong text-on-solid"
    >
      <Icon name={kind === 'drawing' ? 'draw' : kind === 'comment' ? 'comment' : 'link'} size={11} />
      {count > 1 && count}
    </button>
  );
}
