/*
 * Makes a staged row pressable and decides what the press leads to. A file that can be viewed is
 * previewed, a moment with words of its own opens its comment, and anything else is chosen in the
 * film, with the player moved to its time if it has one.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { canView } from '../../media/fileTypes.ts';
import { showFile } from '../showFile.ts';
import { openComment, useComments } from '../comments/commentThreads.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { openRow } from './openRow.ts';
import { choosePicked } from './pickedClips.ts';
import { hasOwnWords, rowKinds, rowName, stagedEditRow } from './stagedEditRow.ts';
import { StagedLine } from './StagedLine.tsx';

/** A line of the next request. A press shows what it is about; where nothing is said of that yet, it asks. */
export function RowButton({ row }: { row: EditRow }) {
  const film = useFilm();
  const { comment, file, id, moment, target } = row;
  const { kind, said } = stagedEditRow(row);
  // Must be the same key that press hands to openComment, or the line would not notice that its
  // comment is open.
  const key = comment?.threadId ?? id;
  const isOnPicture = useComments(({ open }) => open === key);
  const isShown = file !== undefined && canView(file.path);

  function press() {
    if (isShown) return void showFile(film.path, { path: file.path, label: file.name });
    if (moment !== undefined && hasOwnWords(row)) return openComment(film, { at: moment, key });
    // Zero is a valid time, so the checks are against undefined; a plain truth test would skip the
    // film's start.
    const at = moment ?? (target && 'start' in target ? target.start : undefined);
    if (at !== undefined) film.player.seek(at);
    choosePicked([row]);
    // Only a row without words opens for a note.
    if (!said) openRow(film.path, id);
  }
  return (
    <button
      type="button"
      data-edit-row={id}
      data-attach-path={file?.path}
      aria-label={`${isShown ? 'Preview' : 'Show'} ${rowName(row)}`}
      onClick={press}
      className="-my-0.5 -ml-1 flex min-w-0 flex-1 items-center gap-2 rounded-control py-0.5 pl-1 text-left transition-colors hover:bg-hover active:bg-press"
    >
      <StagedLine
        row={row}
        ask={isShown ? undefined : rowKinds[kind].ask}
        instead={isOnPicture ? 'Editing on the picture…' : undefined}
      />
      {comment?.number !== undefined && (
        <span className="figures flex-none pr-0.5 text-micro text-ink-3">#{comment.number}</span>
      )}
    </button>
  );
}
