/*
 * Draws the person's folders as tiles in a grid or as rows in a list. FolderShelf gives each
 * FolderTile the projects whose paths the folder names. A tile opens its folder by writing the id
 * to the grid store, and a project dropped on it is moved there through moveToFolder.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { moveToFolder } from '../projects/moveToFolder.ts';
import { PosterFan } from '../projects/PosterFan.tsx';
import { useProjectDrop } from '../sidebar/useProjectDrop.ts';
import type { CardLayout } from '../wall/ProjectCard.tsx';
import { useGrid } from './gridView.ts';

/**
 * `projects` is the pool that the tiles pick from; a project in no folder is passed over.
 */
interface FolderShelfProps {
  folders: readonly ProjectGroup[];
  projects: readonly RecentProject[];
  layout: CardLayout;
}

/** The person's folders, above the projects that are in none. */
export function FolderShelf({ folders, layout, projects }: FolderShelfProps) {
  // Each tile keeps the order of `projects`, not that of the folder's paths. A path without a
  // project in the pool is not counted: three paths of which two are present show 2.
  return (
    <section aria-label="Folders" className="mb-5">
      <h2 className="mb-1.5 flex h-7 items-center gap-2 text-tool text-ink-2">
        Folders <Count>{folders.length}</Count>
      </h2>
      <ul className={layout === 'grid' ? 'grid grid-cols-[repeat(auto-fill,minmax(200px,1fr))] gap-3' : 'grid'}>
        {folders.map((folder) => (
          <li key={folder.id} className="min-w-0">
            <FolderTile
              folder={folder}
              projects={projects.filter(({ path }) => folder.paths.includes(path))}
              isRow={layout === 'list'}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * `projects` holds only those of this folder, already filtered by the shelf.
 */
interface FolderTileProps {
  folder: ProjectGroup;
  projects: readonly RecentProject[];
  isRow: boolean;
}

function FolderTile({ folder: { id, name }, isRow, projects }: FolderTileProps) {
  // The folder's id is bound here, so the drop hook has to deliver only the path of the dropped
  // project.
  const { isOver, target } = useProjectDrop((path) => moveToFolder(path, id));
  // Used by the row layout alone. Four projects A to D read "A, B, C" beside a count of 4; without
  // any, the joined text is empty and the hint to drag projects takes its place.
  const first = projects.slice(0, 3).map((project) => project.name);
  // `target` is spread before `onClick` and `className`, so the button's own two win over the same
  // names in it. The exclamation mark in the drop colour makes it important in Tailwind, so it
  // also beats the hover and resting backgrounds.
  return (
    <button
      type="button"
      data-rove
      {...target}
      onClick={() => useGrid.setState({ folder: id })}
      className={classNames(
        'flex w-full items-center gap-3 text-left text-tool transition-colors hover:bg-hover',
        isRow ? 'h-12 rounded-[7px] px-1.5' : 'h-14 rounded-panel bg-sunk px-3',
        isOver && 'bg-press!',
      )}
    >
      <span className={classNames('grid flex-none place-items-center', isRow ? 'w-16' : 'w-10')}>
        <PosterFan projects={projects} />
      </span>
      <span className={classNames('min-w-0 truncate', isRow ? 'w-48' : 'flex-1')}>{name}</span>
      {isRow && (
        <span className="min-w-0 flex-1 truncate text-ink-3">{first.join(', ') || 'Empty: drag projects here'}</span>
      )}
      <Count>{projects.length}</Count>
    </button>
  );
}
