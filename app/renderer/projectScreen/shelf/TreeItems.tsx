/*
 * Draws the rows of the media tree, one component for files and one for folders. The parent
 * decides through props which row is chosen, renamed, focused or reached by Tab; what the user
 * does goes back through the shared actions, or through `onToggle` when a folder opens or closes.
 * While a row is renamed, a text box at the same indent takes its place. A closed folder can show
 * its content in a popup, and a file has a small picture that gives way to an icon.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CutName } from '@vantora/kit/marks/CutName.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { TreeRow } from '@vantora/kit/pieces/TreeRow.tsx';
import { Peek } from '@vantora/kit/popups/Peek.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { memo, useState } from 'react';
import { MediaMenu } from '../../chat/files/MediaMenu.tsx';
import { FindMissing } from '../../media/FindMissing.tsx';
import { mediaIcons, smallPicturesOf } from '../../media/mediaPicture.ts';
import { MediaRenameBox } from '../../media/MediaRenameBox.tsx';
import { useFileAddress } from '../../studio/frameToken.ts';
import { MediaFolderPeek } from './MediaFolderPeek.tsx';
import type { MediaFolder } from './mediaTree.ts';
import type { ShelfActions } from './shelfActions.ts';
import { hoverOf, removalOf, type ShelfItemProps } from './ShelfTile.tsx';
import { TranscriptStatus } from './TranscriptStatus.tsx';

/**
 * `depth` counts from 0 at the top of the tree, while `aria-level` counts from 1, so the rows add
 * one.
 */
interface Placed {
  depth: number;
  /** The one row that the Tab key reaches. */
  isStop: boolean;
}

/** Room for the button of the menu, which lies over the end of the row. */
const ending = 'ml-auto flex-none pl-1 text-micro text-ink-3 tabular-nums group-hover/media:invisible';
const look = 'h-row! outline-offset-[-2px]!';

/** Gives the focus to a row that was not drawn before. */
const takeFocus = (wanted: boolean) => (row: HTMLElement | null) => {
  // The callback is a new function at each render, so React calls it again whenever the row
  // renders, and with null on the way out. The test for `contains` leaves the focus alone when it
  // is already on the row or on a button inside it. `preventScroll` keeps the browser from moving
  // the list to the row.
  if (wanted && row && !row.contains(document.activeElement)) row.focus({ preventScroll: true });
};

/**
 * `memo` compares the props by identity, so a row skips drawing only if the parent passes the same
 * `actions`, `item` and `wait` objects again.
 */
export const FileRow = memo(function FileRow(props: ShelfItemProps & Placed) {
  const { actions, arrived, beside, chosen, depth, isStop, item, project, renaming, takesFocus, wait } = props;
  const { missing, name, path } = item;
  // The indent is 6 pixels and 19 more for each level, so a box at depth 2 starts at 44. The tree
  // item itself is not drawn meanwhile, and `onDone` hands on the old path with the new one.
  if (renaming) {
    return (
      <div data-wide className="py-1" style={{ paddingLeft: 6 + depth * 19 }}>
        <MediaRenameBox projectId={project.id} path={path} onDone={(now, byKey) => actions.renamed(path, now, byKey)} />
      </div>
    );
  }
  // The row is built once and then returned bare or inside the menu. Its end shows one of three
  // things: the button to find a missing file, nothing while a transcript is waited for, since the
  // status stands under the name, or else the duration. A missing file can be neither dragged nor
  // opened.
  const row = (
    <TreeRow
      ref={takeFocus(takesFocus)}
      role="treeitem"
      aria-level={depth + 1}
      aria-selected={chosen}
      tabIndex={isStop ? 0 : -1}
      data-tree-row={path}
      data-shelf-item={path}
      data-arrived={arrived || undefined}
      depth={depth}
      chosen={chosen || arrived}
      draggable={!missing}
      title={hoverOf(item)}
      onDragStart={(event) => actions.drag(event, path, item)}
      onClick={({ shiftKey }) => missing || actions.open(item, shiftKey)}
      className={look}
    >
      <RowPicture item={item} projectId={project.id} />
      <span className="min-w-0">
        <CutName name={name} beside={beside} className={wait && 'leading-[15px]'} />
        {wait && (
          <span className="block text-micro text-ink-3">
            <TranscriptStatus wait={wait} />
          </span>
        )}
      </span>
      {missing ? (
        <FindMissing item={item} project={project}>
          <button
            type="button"
            data-row-missing
            className="ml-auto flex-none rounded-clip px-1 text-micro text-waiting"
          >
            File not found
          </button>
        </FindMissing>
      ) : (
        !wait && <span className={ending}>{clockDuration(item.durationSeconds ?? undefined)}</span>
      )}
    </TreeRow>
  );
  // Without its file a row gets no menu and no button for the chat; what is left to do is to find
  // the file.
  if (missing) return row;
  return (
    <MediaMenu
      path={path}
      removal={removalOf(item, actions)}
      onShow={() => actions.view(item)}
      onRename={() => actions.rename(path)}
      moving={{ folders: () => actions.placesFor(path, false), onMove: (folder) => actions.move(path, folder, false) }}
    >
      {row}
      <button
        type="button"
        // The tree is one stop of the Tab key; the menu has the same for the keys.
        tabIndex={-1}
        aria-label={`Add ${name} to chat`}
        title={`Add ${name} to chat`}
        onClick={() => actions.use(item)}
        className="absolute top-1 right-7 grid size-5 place-items-center rounded-clip bg-scrim-film text-film opacity-0 transition-opacity group-hover/media:opacity-100"
      >
        <Icon name="plus" size={14} />
      </button>
    </MediaMenu>
  );
});

interface FolderRowProps extends Placed {
  folder: MediaFolder;
  open: boolean;
  projectId: string;
  actions: ShelfActions;
  chosen: boolean;
  renaming: boolean;
  takesFocus: boolean;
  /** What is dragged would land in it. */
  over: boolean;
  /** What is in it is shown beside it. */
  peeked: boolean;
  /**
   * Called by a press on the row and by the popup's way to show everything.
   */
  onToggle: (path: string) => void;
}

export function FolderRow(props: FolderRowProps) {
  const { actions, chosen, depth, folder, isStop, onToggle, open, over, peeked, projectId, renaming, takesFocus } =
    props;
  const { count, label, path } = folder;
  // Unlike the box of a file, this one also gets what `actions.below` returns for the folder.
  if (renaming) {
    return (
      <div data-wide className="py-1" style={{ paddingLeft: 6 + depth * 19 }}>
        <MediaRenameBox
          projectId={projectId}
          path={path}
          below={actions.below(path)}
          onDone={(now, byKey) => actions.renamed(path, now, byKey)}
        />
      </div>
    );
  }
  // The popup is disabled while the folder is open, while a drag would land in it, and when its
  // count is 0. The closing `true` for `placesFor` and `move` marks the path as a folder; a file
  // row passes false there.
  return (
    <MediaMenu
      path={path}
      folder={{ onNewFolder: () => actions.newFolder(path) }}
      onRename={() => actions.rename(path)}
      moving={{ folders: () => actions.placesFor(path, true), onMove: (target) => actions.move(path, target, true) }}
    >
      <Peek
        aria-label={label}
        disabled={open || over || count === 0}
        pinned={peeked}
        trigger={
          <div>
            <TreeRow
              ref={takeFocus(takesFocus)}
              role="treeitem"
              aria-level={depth + 1}
              aria-expanded={open}
              aria-selected={chosen}
              tabIndex={isStop ? 0 : -1}
              data-tree-row={path}
              data-shelf-item={path}
              data-media-folder={path}
              depth={depth}
              open={open}
              chosen={chosen || over}
              draggable
              title={path}
              onDragStart={(event) => actions.drag(event, path)}
              onClick={() => onToggle(path)}
              className={look}
            >
              <Icon name="folder" size={15} />
              <CutName name={label} className="min-w-0" />
              <span className={ending}>
                {count.toLocaleString('en')}
                <span className="sr-only">{count === 1 ? ' file' : ' files'}</span>
              </span>
            </TreeRow>
          </div>
        }
      >
        {(close) => (
          <MediaFolderPeek
            folder={folder}
            projectId={projectId}
            onOpen={(item) => {
              // The popup closes before the file opens. The false stands where a row passes the
              // Shift key, so a file picked here opens as with a plain click.
              close();
              actions.open(item, false);
            }}
            onShowAll={() => {
              // The popup is available only for a closed folder, so toggling from here opens it.
              close();
              onToggle(path);
            }}
          />
        )}
      </Peek>
    </MediaMenu>
  );
}

function RowPicture({ item, projectId }: { item: ListedMedia; projectId: string }) {
  const { kind, missing, path } = item;
  // The hook returns a function, which is then called with the path of this file.
  const address = useFileAddress(projectId)(path);
  // Holds the address that failed, not a mere flag, so a different address for the same row is
  // tried afresh.
  const [failed, setFailed] = useState<string>();
  // The default applies when the first small picture is undefined, as with an empty list. An image
  // then shows its own file; other kinds have no address and get their icon.
  const [small = kind === 'image' ? address : undefined] = smallPicturesOf(projectId, item, 96);
  // A missing file gets neither picture nor icon, only the state of the tile.
  const isShown = small !== undefined && small !== failed && !missing;
  return (
    <PictureTile state={missing ? 'missing' : 'there'} className="h-6 w-10 flex-none rounded-[3.5px]!">
      {isShown && (
        <img
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          src={small}
          className="size-full object-cover"
          onError={() => setFailed(small)}
        />
      )}
      {!isShown && !missing && (
        <span className="grid size-full place-items-center text-ink-2">
          <Icon name={mediaIcons[kind]} size={14} />
        </span>
      )}
    </PictureTile>
  );
}
