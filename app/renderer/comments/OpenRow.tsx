/*
 * Wraps one row of a request, as a button if it can be opened and as plain text if not. A press
 * opens the comment at the row's moment, by its thread id if it has one and else by the row's own
 * id.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { ReactNode } from 'react';
import { plainWords } from '../composer/references/promptReference.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { openComment } from './commentThreads.ts';

/** A line of the next request: pressing it shows where it points, with its words to be changed. */
export function OpenRow({ children, row }: { children: ReactNode; row: EditRow }) {
  const film = useFilm();
  const { comment, id, moment } = row;
  // Compared with undefined because a moment of 0 is a place too.
  if (moment === undefined || row.words) {
    return (
      <span data-edit-row={id} className="flex min-w-0 flex-1 items-center gap-2">
        {children}
      </span>
    );
  }
  return (
    <button
      type="button"
      data-edit-row={id}
      aria-label={`Show ${row.label}: ${plainWords(row.instruction)}`}
      onClick={() => openComment(film, { at: moment, key: comment?.threadId ?? id })}
      className="-my-0.5 -ml-1 flex min-w-0 flex-1 items-center gap-2 rounded-control py-0.5 pl-1 text-left transition-colors hover:bg-hover active:bg-press"
    >
      {children}
    </button>
  );
}
