/*
 * Shows the found projects as a table that can be sorted by name or folder, with the query marked
 * in both. The sort is held in the table itself and starts over when it is mounted again. The
 * status of a row comes from shared stores: importing is started here, and the row changes when
 * the recent projects or the found store do.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { MatchedText } from '@vantora/kit/marks/MatchedText.tsx';
import { useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { importedAs, importFound } from './foundProjects.ts';
import { useFound, type FoundProject } from './foundStore.ts';

/**
 * These are also the keys by which a project is read for sorting, so a new column needs a text
 * field of that name.
 */
type Column = 'name' | 'shown';
interface Sort {
  by: Column;
  direction: 1 | -1;
}

export function FoundTable({ query, rows }: { rows: readonly FoundProject[]; query: string }) {
  const [sort, setSort] = useState<Sort>({ by: 'shown', direction: 1 });
  // Multiplying by the direction turns the comparison around for descending order. With `numeric`,
  // "Clip 2" comes before "Clip 10". `toSorted` makes a copy, as the rows belong to the caller.
  const sorted = rows.toSorted(
    (one, other) => sort.direction * one[sort.by].localeCompare(other[sort.by], undefined, { numeric: true }),
  );
  return (
    <table className="w-full table-fixed text-read">
      <thead>
        <tr>
          <ColumnHead label="Name" column="name" sort={sort} onSort={setSort} />
          <ColumnHead label="Folder" column="shown" sort={sort} onSort={setSort} />
          <th className="sticky top-0 w-36 bg-raised">
            <span className="sr-only">Status</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {sorted.map((found) => (
          <tr key={found.sourcePath} className="group h-home">
            <td className="truncate pr-3">
              <MatchedText text={found.name} query={query} />
            </td>
            <td title={found.shown} className="pr-3 text-ink-2">
              <Place path={found.shown} query={query} />
            </td>
            <td className="text-right whitespace-nowrap">
              <Status found={found} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

interface ColumnHeadProps {
  label: string;
  column: Column;
  sort: Sort;
  onSort: (sort: Sort) => void;
}

/**
 * A click on another column sorts it ascending, whatever the direction was before. On the sorted
 * column it switches: ascending becomes descending, and descending becomes ascending again.
 */
function ColumnHead({ column, label, onSort, sort }: ColumnHeadProps) {
  const isSorted = sort.by === column;
  const isUp = sort.direction === 1;
  return (
    <th
      aria-sort={isSorted ? (isUp ? 'ascending' : 'descending') : 'none'}
      className="sticky top-0 bg-raised text-left font-plain"
    >
      <button
        type="button"
        onClick={() => onSort({ by: column, direction: isSorted && isUp ? -1 : 1 })}
        className="flex h-control items-center gap-1 rounded-control text-tool text-ink-3 transition-colors hover:text-ink"
      >
        {label}
        {isSorted && <Icon name={isUp ? 'chevronUp' : 'chevronDown'} size={13} />}
      </button>
    </th>
  );
}

/** Where there is no room, the beginning gives way: the last folder tells two projects apart. */
function Place({ path, query }: { path: string; query: string }) {
  // Looks for both separators, as paths come from Windows too. "~/work/promo" is cut at 6:
  // "~/work" may shrink, while "/promo" keeps its width up to that of the whole cell. Without a
  // separator the result is -1, and clamping it to 0 leaves the first part empty and puts the
  // whole path in the second.
  const cut = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
  return (
    <span className="flex">
      <span className="truncate">
        <MatchedText text={path.slice(0, Math.max(0, cut))} query={query} />
      </span>
      <span className="max-w-full flex-none truncate">
        <MatchedText text={path.slice(Math.max(0, cut))} query={query} />
      </span>
    </span>
  );
}

/**
 * The first state that applies wins: imported, then landing, then the Import button. A project
 * that has arrived thus shows Open even if it is still listed as landing or has an earlier
 * refusal.
 */
function Status({ found: { name, sourcePath } }: { found: FoundProject }) {
  const { projects } = useRecentProjects();
  const isLanding = useFound(({ landing }) => landing.includes(sourcePath));
  const refusal = useFound(({ refused }) => refused[sourcePath]);
  const project = importedAs(projects, sourcePath);
  if (project) {
    return (
      <span className="inline-flex items-center gap-1.5 text-tool text-ink-2">
        <Icon name="check" size={15} /> Imported
        <Button
          kind="plain"
          aria-label={`Open ${name}`}
          onClick={() => {
            // The found view closes before the project opens, as it would otherwise remain in
            // front.
            useFound.setState({ isOpen: false });
            void navigateTo({ kind: 'project', path: project.path });
          }}
        >
          Open
        </Button>
      </span>
    );
  }
  // There is no button during an import, so this row can't start a second one. A refusal, by
  // contrast, stands beside Import, and the person can try again.
  if (isLanding) return <span className="text-tool text-ink-2">Importing…</span>;
  return (
    <span className="inline-flex items-center gap-1.5">
      {refusal && (
        <span title={refusal} className="max-w-24 truncate text-tool text-failed">
          {refusal}
        </span>
      )}
      <Button
        kind="line"
        data-import-one
        aria-label={`Import ${name}`}
        className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
        onClick={() => void importFound([sourcePath])}
      >
        Import
      </Button>
    </span>
  );
}
