/*
 * Stacks up to four messages under the list: a question about a folder, the last move with its
 * undo, a note and an error. Each depends only on its own value, so several can show at once. The
 * state stays with `shelf` and `moves`.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { FolderQuestion } from './FolderQuestion.tsx';
import type { useMediaMoves } from './useMediaMoves.ts';
import type { useShelf } from './useShelf.ts';

interface ShelfStripProps {
  shelf: ReturnType<typeof useShelf>;
  moves: ReturnType<typeof useMediaMoves>;
}

/** What the shelf asks and tells, under its list. */
export function ShelfStrip({ moves, shelf }: ShelfStripProps) {
  const { asked, error, note } = shelf;
  // The question is keyed by its name, so the next one starts with fresh state. A move shows only
  // the last part of its path: 'clips/beach.mp4' gives 'beach.mp4'. At the top of the project
  // `lastIndexOf` gives -1, the slice starts at 0 and the whole name is kept.
  return (
    <>
      {asked && <FolderQuestion key={asked.name} asked={asked} shelf={shelf} />}
      {moves.last && (
        <p role="status" className="flex flex-none items-center gap-2 px-3 py-1 text-tool text-ink-2">
          <span className="min-w-0 truncate">Moved {moves.last.to.slice(moves.last.to.lastIndexOf('/') + 1)}</span>
          <TextButton disabled={moves.undoing} onClick={() => void moves.undo()}>
            Undo
          </TextButton>
        </p>
      )}
      {note && (
        <p title={note} className="px-3 py-1 text-tool text-ink-2">
          {note}
        </p>
      )}
      {error && (
        <p role="alert" title={error} className="px-3 py-1 text-tool text-failed">
          {error}
        </p>
      )}
    </>
  );
}
