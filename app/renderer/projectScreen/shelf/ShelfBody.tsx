/*
 * Shows a project's files as a grid or a folder tree and carries out what is done with them.
 * `shelf.items` is filtered and sorted into `items`, those become `rows` when the tree is shown,
 * and `shown` gives the selection its order. Tiles and tree get the same `actions`, which work
 * through the desktop, the viewer, the chat or `moves`. A change on disk is followed by
 * `shelf.refresh()`, and open folders are carried to their new paths before it. Search, filter,
 * open folders, the draft folder and the rename are state of this component.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useStableHandlers } from '@vantora/kit/inspector/useStableHandlers.ts';
import { likestNames } from '@vantora/kit/marks/sharedName.ts';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { SHELF_MOVE_DRAG, type MediaDrag } from '@vantora/studio-contracts/dragTypes.ts';
import { extensionsOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useMemo, useRef, useState } from 'react';
import { putIntoChat } from '../../chat/files/putIntoChat.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { beginMediaDrag } from '../../frame/mediaDrag.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { askInChat, lookIntoIt } from '../../composer/projectChat.ts';
import { CreationTiles } from '../../making/CreationTiles.tsx';
import { useCreationKinds } from '../../making/creationHistory.ts';
import { checkMediaName } from '../../media/mediaNames.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { openClip } from '../../studio/tabs/stageTabs.ts';
import { viewer } from '../../viewer/viewerStore.ts';
import { arrangeMedia, asItComes, type Arrangement } from './arrangeMedia.ts';
import { FolderTree } from './FolderTree.tsx';
import { LibraryShelf } from './LibraryShelf.tsx';
import { buildMediaTree, foldersAround, listRows, parentOf } from './mediaTree.ts';
import type { ShelfActions } from './shelfActions.ts';
import { shelfGrid, shelfRow } from './shelfGrid.ts';
import { SelectionBar } from './SelectionBar.tsx';
import { ShelfHint } from './ShelfHint.tsx';
import { ShelfStrip } from './ShelfStrip.tsx';
import { ShelfTile } from './ShelfTile.tsx';
import { ShelfToolbar } from './ShelfToolbar.tsx';
import { useShelfView } from './shelfView.ts';
import { useTranscriptWaits } from './transcriptWaits.ts';
import { useFolderDrop } from './useFolderDrop.ts';
import { useMediaMoves } from './useMediaMoves.ts';
import { useMediaSelection } from './useMediaSelection.ts';
import type { useShelf } from './useShelf.ts';

/** By their endings: systems do not know the kind of every camera's files. Subtitles are the words of a recording. */
const mediaFiles = [...extensionsOf('video', 'audio', 'image', 'font'), 'srt', 'vtt']
  .map((ending) => `.${ending}`)
  .join();

/**
 * One array for all renders. A fresh `[]` while the files are loading would change `all` each time
 * and make every memo below run again.
 */
const nothing: ListedMedia[] = [];
/**
 * The slash keeps 'a/bc' from counting as below 'a/b'. A folder is not below itself.
 */
const isBelow = (path: ProjectPath, folder: ProjectPath) => path.startsWith(`${folder}/`);

/** The project's own files: found, put in order, and taken from here into the film and the chat. */
export function ShelfBody({ project, shelf }: { project: RecentProject; shelf: ReturnType<typeof useShelf> }) {
  const picker = useRef<HTMLInputElement>(null);
  // State and not a ref, because the lists need the element itself: setting it draws them again
  // with it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // Null and '' both find everything. The toolbar is given the value as it is, so it can tell the
  // two apart.
  const [search, setSearch] = useState<string | null>(null);
  const [arrangement, setArrangement] = useState(asItComes);
  const view = useShelfView((state) => state.view);
  const canMake = useCreationKinds().length > 0;
  // Paths of folders that are open. Paths that no longer exist may stay in it.
  const [open, setOpen] = useState<ReadonlySet<ProjectPath>>(new Set());
  // The folder in which a new one is being named. '' is the top of the project, null means that
  // none is being made, so test it against null and not for truth.
  const [draftIn, setDraftIn] = useState<ProjectPath | null>(null);
  const [renaming, setRenaming] = useState<ProjectPath | null>(null);
  // The path that takes the focus once it is drawn. The first focus inside the list sets it back
  // to null.
  const [focusAfter, setFocusAfter] = useState<ProjectPath | null>(null);

  const waits = useTranscriptWaits(project.path);
  const { arrived, folders } = shelf;
  const all = shelf.items ?? nothing;
  const likest = useMemo(() => likestNames(all.map(({ name }) => name)), [all]);
  const wanted = search?.trim().toLowerCase() ?? '';
  // Any search leaves the tree: matches are drawn as a flat grid even in the folder view, and the
  // tree is back when the words are gone.
  const inFolders = view === 'folders' && wanted === '';
  const items = useMemo(() => arrangeMedia(all, arrangement, wanted), [all, arrangement, wanted]);
  const rows = useMemo(
    () => (inFolders ? listRows(buildMediaTree(items, folders), open, draftIn) : []),
    [inFolders, items, folders, open, draftIn],
  );
  // What can be selected, in the order it is drawn. In the tree that includes the ids of its rows,
  // in the grid only the paths of files.
  const shown = useMemo(
    () => (inFolders ? rows.map(({ id }) => id) : items.map(({ path }) => path)),
    [inFolders, rows, items],
  );
  // Folders and files that are really there. A file that is gone from disk is left out, though it
  // is still listed.
  const existing = useMemo(
    () => new Set([...folders, ...all.filter(({ missing }) => !missing).map(({ path }) => path)]),
    [folders, all],
  );
  const selection = useMediaSelection(shown, existing);
  const { chosen } = selection;
  // Counted from `all` and not from `items`, so a search does not change the number, while a
  // chosen kind does.
  const missing = all.filter((item) => item.missing && (arrangement.kind === 'all' || item.kind === arrangement.kind));

  /** What is found begins at the top. */
  const fromTop = () => scroller?.scrollTo(0, 0);
  function arrange(change: Partial<Arrangement>) {
    fromTop();
    setArrangement({ ...arrangement, ...change });
  }
  function find(words: string | null) {
    fromTop();
    setSearch(words);
  }
  // Adds to the newest set and not to the one of this render. Two calls in a row, as after a move,
  // would otherwise lose the folders of the first.
  const openFolders = (paths: readonly ProjectPath[]) => setOpen((before) => new Set([...before, ...paths]));
  // Files at any depth in the folder, without the folders between.
  const below = (folder: ProjectPath) => all.filter(({ path }) => isBelow(path, folder)).map(({ path }) => path);

  /** Folders that were open are so at their new place too. */
  async function follow(from: ProjectPath, to: ProjectPath) {
    // With 'a/b' moved to 'c/b', an open 'a/b/x' keeps its tail '/x' and becomes 'c/b/x'. For the
    // folder itself the tail is empty. The slash in `isBelow` keeps a neighbour such as 'a/bc'
    // out.
    const moved = [...open].filter((path) => path === from || isBelow(path, from));
    openFolders(moved.map((path) => to + path.slice(from.length)));
    // Comes after the folders are opened, so the new rows are drawn open at once.
    await shelf.refresh();
  }
  const moves = useMediaMoves({
    project,
    below,
    tellError: shelf.setError,
    async onMoved({ from, to }) {
      // The folder that received it is opened, so that what was moved is in sight.
      openFolders([parentOf(to)]);
      await follow(from, to);
    },
  });
  const drop = useFolderDrop({
    project: project.path,
    openFolder: (path) => openFolders([path]),
    move: (path, target, isFolder) => void moves.move(path, target, isFolder),
  });

  // What just came in is in sight, whatever was looked for before.
  const [seen, setSeen] = useState(arrived);
  // Set while drawing, so React draws again before anything stale is seen. `seen` must be set
  // first, or this would repeat without end. The comparison is by identity: `arrived` has to stay
  // the same array until something new comes in.
  if (seen !== arrived) {
    setSeen(arrived);
    // An empty list is taken note of, but leaves the search and the filters alone.
    if (arrived.length > 0) {
      setSearch(null);
      // Filters go back to their start, as they could hide the new files. The sorting hides
      // nothing and is kept.
      setArrangement({ ...asItComes, sort: arrangement.sort });
      openFolders(arrived.flatMap(foldersAround));
    }
  }

  // Files that are chosen themselves or lie in a chosen folder. It filters files and does not
  // gather them folder by folder, so one that is chosen along with its folder comes once. Files
  // that are gone are left out.
  const chosenMedia = () =>
    all.filter(
      ({ missing: isGone, path }) => !isGone && [path, ...foldersAround(path)].some((place) => chosen.has(place)),
    );
  function useInChat(items: readonly ListedMedia[]) {
    putIntoChat(project.path, items);
    focusComposer();
  }
  function showLarge(item: ListedMedia) {
    // The viewer gets only files that are there, and the index has to be counted in that shorter
    // list. With three items of which the first is missing, the second opens at index 0.
    const there = items.filter((one) => !one.missing);
    const files = there.map(({ name, path }) => ({ path, label: name }));
    viewer.open(project.path, files, there.indexOf(item));
  }
  // `ShelfTile` is memoised and gets this object as a prop: if its identity changed with each
  // render, every tile in sight would be drawn again.
  const actions: ShelfActions = useStableHandlers(
    {
      // A video opens as a clip on the stage, with `beside` handed on. Other kinds open large in
      // the viewer.
      open(item, beside) {
        const { kind, name, path } = item;
        track(`media_item_used:open:${kind}`);
        if (kind === 'video') return openClip(project.path, { path, label: name }, beside);
        showLarge(item);
      },
      view: showLarge,
      use: (item) => useInChat([item]),
      drag(event, path, item) {
        // A drag that begins on a chosen thing takes the whole selection. One that begins
        // elsewhere takes only that file, and the selection stays. A folder has no `item`, so
        // outside the selection it carries no media, only the data for moving it.
        const isOfSelection = chosen.has(path);
        const taken = isOfSelection ? chosenMedia() : item ? [item] : [];
        beginMediaDrag(
          event,
          taken.map(({ kind, name, path: own }): MediaDrag => ({ source: 'project', path: own, kind, name })),
        );
        // Several are never moved at once.
        if (!isOfSelection || chosen.size === 1)
          event.dataTransfer.setData(SHELF_MOVE_DRAG, JSON.stringify({ project: project.path, path, folder: !item }));
        // Opens the timeline, so that there is a place to drop the media. A drag without media
        // leaves it as it was.
        if (taken.length > 0) useTimelineDock.setState({ open: true });
      },
      move: (path, target, isFolder) => void moves.move(path, target, isFolder),
      // Places where something can be moved, '' being the top of the project. Its present folder
      // is left out, and for a folder also itself and all below it. With 'a', 'a/b' and 'c', the
      // folder 'a/b' can go to '' or 'c'.
      placesFor: (path, isFolder) =>
        ['', ...folders].filter(
          (folder) => folder !== parentOf(path) && !(isFolder && (folder === path || isBelow(folder, path))),
        ),
      async remove(path) {
        // The error of an earlier try is cleared first, so that what is shown belongs to this one.
        shelf.setError('');
        try {
          const isGone = await desktop.media.remove(project.path, path);
          // The list is read again only after a real removal, and the answer does not wait for it.
          // A failure is told on the shelf and answered with false.
          if (isGone) void shelf.refresh();
          return isGone;
        } catch (failure) {
          shelf.setError(failureSentence(failure, 'Could not remove that file.'));
          return false;
        }
      },
      below,
      rename: setRenaming,
      // Ends the rename. Equal paths mean that nothing changed, so nothing is read again. When it
      // was ended by key, the focus goes to the item under its new path.
      renamed(from, to, byKey) {
        setRenaming(null);
        if (byKey) setFocusAfter(to);
        if (from !== to) void follow(from, to);
      },
      newFolder(parent) {
        // The row for the new name exists only in the tree, and any search hides the tree. So the
        // search goes first, then the view is switched and the parent opened, or the row would lie
        // in a closed folder.
        setSearch(null);
        useShelfView.setState({ view: 'folders' });
        if (parent) openFolders([parent]);
        setDraftIn(parent);
      },
      async createFolder(parent, typed) {
        // The check takes a whole path, so a NUL stands where a name would be: no file on disk can
        // have it. For 'a/b' the path is 'a/b/' and the NUL, at the top of the project the NUL
        // alone.
        const checked = checkMediaName(parent ? `${parent}/\0` : '\0', typed, true);
        if ('error' in checked) return checked;
        try {
          await desktop.media.createFolder(project.path, checked.path);
          // Waited for, so that the folder is listed by the time the caller gets its path.
          await shelf.refresh();
          return checked;
        } catch (failure) {
          return { error: failureSentence(failure, 'Could not create that folder.') };
        }
      },
      // `made` is null when no folder came of it, and then the focus is not moved.
      endFolder(made, byKey) {
        setDraftIn(null);
        if (made !== null && byKey) setFocusAfter(made);
      },
    },
    project.path,
  );

  // While the files are still loading `items` is undefined, and neither of the two empty messages
  // is shown. In the tree the rows are counted, so a project with folders but no files is not
  // empty.
  const isEmpty = shelf.items !== undefined && (inFolders ? rows.length === 0 : items.length === 0);
  // Waits for the next frame, when the menu has dealt with the click that chose it.
  const newFolder = <MenuItem onClick={() => requestAnimationFrame(() => actions.newFolder(''))}>New folder</MenuItem>;
  // The first focus in here clears `focusAfter`. Tiles come and go as the list scrolls, and one
  // that was drawn anew would otherwise take the focus again.
  const list = (
    <div
      ref={setScroller}
      tabIndex={-1}
      data-media-selection
      {...selection.area}
      onFocus={() => focusAfter !== null && setFocusAfter(null)}
      className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5 outline-none select-none"
    >
      {canMake && (
        <CreationTiles
          project={project.path}
          className={shelfGrid}
          onAsk={(words) => askInChat(project.path, words, lookIntoIt)}
        />
      )}
      {isEmpty ? (
        all.length > 0 ? (
          <EmptyPlace
            title="No match"
            className="mt-1"
            actions={
              wanted && (
                <Button kind="line" size="tool" onClick={() => setSearch('')}>
                  Clear search
                </Button>
              )
            }
          >
            {wanted ? `Nothing in this project matches “${search}”.` : 'Nothing in this project fits that filter.'}
          </EmptyPlace>
        ) : (
          <EmptyPlace
            title="Drop videos, images or audio"
            className="mt-1"
            actions={
              <>
                <Button kind="line" size="tool" onClick={() => picker.current!.click()}>
                  Import files
                </Button>
                <Button kind="line" size="tool" onClick={() => actions.newFolder('')}>
                  New folder
                </Button>
              </>
            }
          >
            Your videos, images and sounds for this project live here.
          </EmptyPlace>
        )
      ) : inFolders ? (
        <FolderTree
          rows={rows}
          project={project}
          scroller={scroller}
          actions={actions}
          chosen={chosen}
          arrived={arrived}
          renaming={renaming}
          focusAfter={focusAfter}
          over={drop.over}
          waits={waits}
          likest={likest}
          setOpen={(folder, isOpen) => {
            if (isOpen) openFolders([folder]);
            else setOpen((before) => new Set([...before].filter((path) => path !== folder)));
          }}
        />
      ) : (
        <VirtualList
          items={items}
          keyOf={({ path }) => path}
          scroller={scroller}
          rowHeight={shelfRow}
          className={shelfGrid}
        >
          {(item) => (
            <ShelfTile
              item={item}
              project={project}
              actions={actions}
              arrived={arrived.includes(item.path)}
              chosen={chosen.has(item.path)}
              renaming={renaming === item.path}
              takesFocus={focusAfter === item.path}
              wait={waits.get(item.path)}
              beside={likest.get(item.name)}
            />
          )}
        </VirtualList>
      )}
      {shelf.items && (
        <LibraryShelf own={shelf.items} wanted={wanted} scroller={scroller} onUse={shelf.addFromLibrary} />
      )}
    </div>
  );

  // One hidden file input serves both the toolbar and the button of the empty list. The folder
  // drop covers the whole shelf, its heading included, which stands for the top of the project.
  return (
    <div data-shelf-organization className="flex min-h-0 flex-1 flex-col" {...drop.area}>
      <ShelfToolbar
        project={project}
        items={all}
        importing={shelf.importing}
        onImport={() => picker.current!.click()}
        search={search}
        onSearch={find}
        arrangement={arrangement}
        onArrange={arrange}
      />
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept={mediaFiles}
        onChange={({ currentTarget }) => {
          // Copied into an array before the value is cleared, because clearing it also empties the
          // input's own list.
          shelf.add([...(currentTarget.files ?? [])]);
          // The same file can be chosen again.
          currentTarget.value = '';
        }}
      />
      {inFolders && rows.length > 0 && (
        <div
          data-shelf-heading
          data-media-folder=""
          data-drop-root={drop.over === '' ? '' : undefined}
          className="mx-2.5 flex h-tool flex-none items-center gap-1.5 rounded-control pl-1.5 text-tool text-ink-2 data-drop-root:bg-accent-soft"
        >
          All media
          <span className="text-ink-3 tabular-nums">{items.length.toLocaleString('en')}</span>
          <span className="flex-1" />
          <IconButton size="tool" label="New folder" onClick={() => actions.newFolder('')}>
            <Icon name="folderPlus" size={15} />
          </IconButton>
        </div>
      )}
      {missing.length > 0 && arrangement.use !== 'missing' && (
        <p data-shelf-gone className="px-3 pb-1.5 text-tool text-ink-2">
          {missing.length === 1
            ? "The video uses 1 file that's gone · "
            : `The video uses ${missing.length} files that are gone · `}
          <TextButton onClick={() => arrange({ use: 'missing' })}>Show</TextButton>
        </p>
      )}
      <ContextMenu aria-label="Project folder actions" trigger={list}>
        {newFolder}
      </ContextMenu>
      <SelectionBar
        count={chosen.size}
        onUse={() => useInChat(chosenMedia())}
        onSelectAll={selection.selectAll}
        onClear={selection.clear}
      />
      <ShelfStrip shelf={shelf} moves={moves} />
      <ShelfHint project={project.path} kind={arrangement.kind} />
    </div>
  );
}
