/*
 * Draws a flat list of rows as a tree of files and folders and moves through it by keyboard. The
 * rows, the open folders and the renaming belong to the caller; kept here are the row with the
 * focus and the folder being peeked at. A key press finds its row by `data-tree-row`, then moves,
 * folds, opens or renames. Moving the focus takes two steps, because a virtual list may not have
 * drawn the row yet: `goTo` scrolls and names the row, and the row is then told to take the focus.
 */
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useRef, useState, type KeyboardEvent } from 'react';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { NameBox } from '../../frame/NameBox.tsx';
import type { MediaRow } from './mediaTree.ts';
import type { ShelfActions } from './shelfActions.ts';
import type { TranscriptWait } from './transcriptWaits.ts';
import { FileRow, FolderRow } from './TreeItems.tsx';

/** Pixels. */
const ROW = 32;

interface FolderTreeProps {
  rows: readonly MediaRow[];
  project: { id: string; path: string };
  scroller: HTMLElement | null;
  actions: ShelfActions;
  chosen: ReadonlySet<string>;
  arrived: readonly ProjectPath[];
  renaming: ProjectPath | null;
  focusAfter: ProjectPath | null;
  /** The folder below what is dragged. */
  over: ProjectPath | null;
  setOpen: (folder: ProjectPath, open: boolean) => void;
  waits: ReadonlyMap<ProjectPath, TranscriptWait>;
  likest: ReadonlyMap<string, string>;
}

/** Media as they lie in the project's folders. */
export function FolderTree(props: FolderTreeProps) {
  const { actions, arrived, chosen, focusAfter, likest, over, project, renaming, rows, scroller, setOpen, waits } =
    props;
  const tree = useRef<HTMLDivElement>(null);
  // `taken` is false from the moment `goTo` names a row until a focus event comes from it. It
  // starts as true, so that showing the tree does not pull the focus into it.
  const [focus, setFocus] = useState<{ id: string | undefined; taken: boolean }>({ id: undefined, taken: true });
  /** The closed folder whose files are shown beside it. */
  const [peeked, setPeeked] = useState<ProjectPath | null>(null);
  // A focused row that has gone gives -1, which becomes 0: the first row is then the stop.
  const stop = Math.max(
    0,
    rows.findIndex(({ id }) => id === focus.id),
  );

  function goTo(index: number) {
    // Steps past either end stay on the end row. With no rows this gives 0, where nothing is
    // found, and the next line returns.
    const at = Math.max(0, Math.min(index, rows.length - 1));
    if (!scroller || !rows[at]) return;
    // Where the row lies below the scroller's upper edge, reckoned from its index since it may not
    // be drawn. If the tree begins 40 px above that edge, row 3 is at -40 + 96 = 56; in a scroller
    // 80 px high it ends at 88, so the list scrolls by 8.
    const top = tree.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top + at * ROW;
    if (top < 0) scroller.scrollBy(0, top);
    else if (top + ROW > scroller.clientHeight) scroller.scrollBy(0, top + ROW - scroller.clientHeight);
    setFocus({ id: rows[at].id, taken: false });
    // An open peek goes along with the focus, and closes when the focus comes to a file.
    if (peeked !== null) setPeeked(rows[at].kind === 'folder' ? rows[at].id : null);
  }

  function press(event: KeyboardEvent<HTMLElement>) {
    // A key pressed in something without `data-tree-row` finds no row and is left alone.
    const id = (event.target as HTMLElement).dataset.treeRow;
    const at = rows.findIndex((row) => row.id === id);
    const row = rows[at];
    if (!row || row.kind === 'draft' || event.altKey || event.ctrlKey || event.metaKey) return;
    const isFolder = row.kind === 'folder';
    const openFile = (item: ListedMedia) => item.missing || actions.open(item, event.shiftKey);
    const fold = (open: boolean) => {
      setPeeked(null);
      setOpen(row.id, open);
    };
    const act = isFolder ? () => fold(!row.open) : () => openFile(row.item);
    const peek = () => setPeeked(peeked === row.id ? null : row.id);
    const goUp = () => {
      // The parent is the nearest earlier row that is less deep. With depths 0, 1, 2, 2, the last
      // row goes up to index 1.
      const parent = rows.slice(0, at).findLastIndex(({ depth }) => depth < row.depth);
      if (parent >= 0) goTo(parent);
    };
    // With nothing to close, Escape goes on to whatever listens further out.
    if (event.key === 'Escape' && peeked === null) return;
    const keys: Record<string, () => unknown> = {
      ArrowDown: () => goTo(at + 1),
      ArrowUp: () => goTo(at - 1),
      Home: () => goTo(0),
      End: () => goTo(rows.length - 1),
      ArrowRight: () => isFolder && (row.open ? goTo(at + 1) : fold(true)),
      ArrowLeft: () => (isFolder && row.open ? fold(false) : goUp()),
      Enter: act,
      ' ': isFolder && !row.open && row.folder.count > 0 ? peek : act,
      Escape: () => setPeeked(null),
      F2: () => (isFolder || !row.item.missing) && actions.rename(row.id),
    };
    // Keys not in the table keep their usual effect. Those in it are held back even when they do
    // nothing for this row, such as F2 on a missing file.
    if (!Object.hasOwn(keys, event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    keys[event.key]!();
  }

  return (
    <div
      ref={tree}
      onKeyDown={press}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setPeeked(null)}
      onFocus={({ target }) => {
        const id = target.dataset.treeRow;
        // Covers focus by pointer or Tab as well as by `goTo`. The state is left as it is when the
        // same row already has the focus, which spares a render.
        if (id !== undefined && (id !== focus.id || !focus.taken)) setFocus({ id, taken: true });
      }}
    >
      <VirtualList
        items={rows}
        keyOf={({ id }) => id}
        scroller={scroller}
        rowHeight={ROW}
        className="grid grid-cols-[minmax(0,1fr)] content-start"
        tree="Files and folders"
      >
        {(row) => {
          if (row.kind === 'draft') {
            return (
              <div data-wide className="py-1" style={{ paddingLeft: 6 + row.depth * 19 }}>
                <NameBox
                  label="Folder name"
                  name="Untitled folder"
                  save={(typed) => actions.createFolder(row.parent, typed)}
                  onDone={actions.endFolder}
                />
              </div>
            );
          }
          const common = {
            actions,
            chosen: chosen.has(row.id),
            depth: row.depth,
            isStop: row.id === rows[stop]?.id,
            renaming: renaming === row.id,
            takesFocus: row.id === focusAfter || (row.id === focus.id && !focus.taken),
          };
          return row.kind === 'folder' ? (
            <FolderRow
              {...common}
              folder={row.folder}
              open={row.open}
              projectId={project.id}
              over={over === row.id}
              peeked={peeked === row.id}
              onToggle={(path) => setOpen(path, !row.open)}
            />
          ) : (
            <FileRow
              {...common}
              item={row.item}
              project={project}
              arrived={arrived.includes(row.id)}
              wait={waits.get(row.id)}
              beside={likest.get(row.item.name)}
            />
          );
        }}
      </VirtualList>
    </div>
  );
}
