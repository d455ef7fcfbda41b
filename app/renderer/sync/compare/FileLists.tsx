/*
 * Lists the differing files that the clip rows do not already tell of, one list for each side. The
 * rows decide which paths are left out, and what remains goes to a list that shows a few names or
 * a note in their place. Nothing is drawn before the copies are ready.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { FileDifference } from '../../studio/saves/compareFolders.ts';
import { digits } from '../syncWords.ts';
import type { ClipRow } from './filmDifferences.ts';
import type { Side } from './pairPlayers.ts';
import { choiceColumns } from './columns.ts';
import type { CompareCopies } from './useCompareCopies.ts';

const mostListed = 8;

interface FileListsProps {
  copies: CompareCopies;
  rows: readonly ClipRow[];
}

/** What differs beside the clips: files that no row tells of, by their names. */
export function FileLists({ copies, rows }: FileListsProps) {
  if (copies.at !== 'ready') return null;
  // A page that a clip on either side comes from is left out of both lists. Clips without a page
  // add undefined, which matches no path.
  const told = new Set(rows.flatMap(({ mine, theirs }) => [mine.clip?.compositionSrc, theirs.clip?.compositionSrc]));
  // With rows, the film's page is told by its clips. Without any, it must stay listed, or a change
  // in it would be shown nowhere.
  if (rows.length > 0) told.add(FILM_PAGE);
  const lists = (['mine', 'theirs'] as const).map((side) => ({
    side,
    files: copies.diff?.[side].filter(({ path }) => !told.has(path)),
  }));
  // Two empty lists are dropped only when rows stand above them; otherwise the section stays and
  // says that there is nothing. A missing `diff` also keeps it, so that the note on comparing or
  // failing is seen.
  if (copies.diff && lists.every(({ files }) => files!.length === 0) && rows.length > 0) return null;
  return (
    <section aria-label="More files" className={`${choiceColumns} mt-2 items-start text-tool text-ink-2`}>
      {lists.map(({ files, side }) => (
        <FileList key={side} side={side} files={files} diffing={copies.diffing} />
      ))}
      <h3 className="row-start-1 text-center text-ink-3 not-first:col-start-2">More files</h3>
    </section>
  );
}

interface FileListProps {
  side: Side;
  files: FileDifference[] | undefined;
  diffing: boolean;
}

function FileList({ diffing, files, side }: FileListProps) {
  const place = side === 'mine' ? 'col-start-1 text-right' : 'col-start-3';
  // The order matters: a missing list counts as a failure only when no comparing is under way.
  const note = diffing
    ? 'Comparing files…'
    : !files
      ? 'Couldn’t list the files that differ.'
      : files.length === 0
        ? 'Nothing here the other version doesn’t have.'
        : null;
  if (note) return <p className={`row-start-1 ${place} text-ink-3`}>{note}</p>;
  // At most eight names are shown: of 11 files, 8 are listed and the last line says "and 3 more".
  return (
    <ul data-compare-files={side} className={`row-start-1 min-w-0 ${place}`}>
      {files!.slice(0, mostListed).map(({ mark, path }) => (
        <li key={path} title={path} className="truncate">
          <span className="text-ink-3">{mark}</span> {path}
        </li>
      ))}
      {files!.length > mostListed && <li className="text-ink-3">and {digits(files!.length - mostListed)} more</li>}
    </ul>
  );
}
