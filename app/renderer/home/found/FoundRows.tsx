/*
 * Shows projects found on this computer within the project list, as rows that import on a click.
 * When they don't all fit, the last row opens the full view through the found store. Hiding the
 * rows is kept in the list view's store, so whether they are drawn at all is decided outside this
 * component. A separate button imports the whole list given to it.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { systemWords } from '../../frame/platform.ts';
import { useListView } from '../projects/listView.ts';
import { byName } from '../projects/sortProjects.ts';
import { importFound } from './foundProjects.ts';
import { useFound, type FoundProject } from './foundStore.ts';

/**
 * Shared by the project rows and the "more" row, so that both have the same height and `room` can
 * be counted in rows.
 */
const rowLook =
  'group flex h-row w-full items-center gap-2.5 rounded-[7px] pr-2 pl-1.5 text-left text-read transition-colors hover:bg-hover active:bg-press';

/** Stands in a list that has nothing of its own yet, and has room for so many rows. */
export function FoundRows({ found, room }: { found: readonly FoundProject[]; room: number }) {
  // Sorted before it is cut, so the rows shown are the first by the same comparison that the
  // project list offers.
  const sorted = found.toSorted(byName);
  // The "more" row takes up one of the places. Eight projects with room for five give four rows
  // and "4 more", while five projects fit without it. With room for none, the `Math.max` keeps the
  // end of the slice from going negative, which would cut from the back instead, and only the
  // "more" row remains.
  const shown = sorted.length > room ? sorted.slice(0, Math.max(0, room - 1)) : sorted;
  return (
    <>
      <p
        data-found-note
        data-list-header
        className="flex items-center justify-between gap-2 px-2 pb-1 text-tool text-ink-3"
      >
        On this {systemWords.computer}, not imported yet
        <TextButton onClick={() => useListView.setState({ foundHidden: true })}>Hide</TextButton>
      </p>
      <ul className="grid gap-px">
        {shown.map(({ name, shown: place, sourcePath }) => (
          <li key={sourcePath}>
            <button
              type="button"
              data-rove
              data-found-row={sourcePath}
              aria-label={`Import ${name}`}
              title={place}
              onClick={() => void importFound([sourcePath])}
              className={rowLook}
            >
              <span className="h-6 w-10 flex-none rounded-[3.5px] border border-dashed border-line-control" />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span className="text-tool text-ink-2 opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100">
                Import
              </span>
            </button>
          </li>
        ))}
        {shown.length < sorted.length && (
          <li>
            <button
              type="button"
              data-rove
              data-found-more
              onClick={() => useFound.setState({ isOpen: true })}
              className={`${rowLook} text-ink-2`}
            >
              <span className="grid w-10 flex-none place-items-center">
                <Icon name="more" />
              </span>
              {sorted.length - shown.length} more
            </button>
          </li>
        )}
      </ul>
    </>
  );
}

export function ImportAll({ found }: { found: readonly FoundProject[] }) {
  // The number is named only once a search says that it is not partial. Before that, or without a
  // search, the count could still grow, so the button says "all".
  const isPartial = useFound(({ search }) => search?.partial ?? true);
  return (
    <TextButton
      data-found-import-all
      className="text-tool"
      onClick={() => void importFound(found.map(({ sourcePath }) => sourcePath))}
    >
      Import {isPartial ? 'all' : found.length}
    </TextButton>
  );
}
