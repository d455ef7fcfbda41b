/*
 * Shows the saves of one folder, or of all, with pending ones in front, and holds the large
 * preview. Saves and pending ones come from two stores and are joined into one list of tiles for
 * the columns. An id left in the view's expanded field is opened once and then cleared.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { useCallback, useEffect, useMemo } from 'react';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import type { Idea } from '../../frame/hosts/hosts.ts';
import { clipOf, inFolder, pictureOf, useSaved } from '../../inspirations/savedStore.ts';
import { FeedColumns } from '../feed/columns/FeedColumns.tsx';
import { useInspirationsView } from './inspirationsView.ts';
import { PendingTile, pendingCell } from './PendingTile.tsx';
import { usePendingSaves, type PendingSave } from './pendingSaves.ts';
import { SavedTile, savedCell, savedShape } from './SavedTile.tsx';

interface SavedWallProps {
  folder: string | null;
  /** Whether one passes the filters, by its id. */
  keep: (id: string) => boolean;
  scroller: HTMLElement;
  onAdd: (saved: Inspiration) => void;
}

/**
 * The two kinds are told apart by whether the key "pending" is there.
 */
type Tile = { pending: PendingSave } | { saved: Inspiration };

const cellOf = (tile: Tile) => ('pending' in tile ? pendingCell(tile.pending) : savedCell(tile.saved));

/**
 * Details are the link, or else the folders, as in "Cats, Dogs". The link field is left out
 * entirely when there is no url.
 */
const ideaOfSaved = (saved: Inspiration): Idea => ({
  key: `saved:${saved.id}`,
  name: saved.title || 'Untitled',
  details: saved.url ?? saved.folders.join(', '),
  clip: clipOf(saved) ?? '',
  still: pictureOf(saved),
  shape: savedShape(saved),
  ...(saved.url && { link: saved.url }),
});

/** What the person has saved, all of it or one folder, and before it what is just being saved. */
export function SavedWall({ folder, keep, onAdd, scroller }: SavedWallProps) {
  const { folders, inspirations } = useSaved();
  const { arrived, saves } = usePendingSaves();
  const expanded = useInspirationsView((view) => view.expanded);
  // A save that has just arrived is shown even if the filter would hide it, but it must still be
  // in the open folder.
  const shown = useMemo(
    () => inFolder(inspirations, folder).filter(({ id }) => keep(id) || arrived.includes(id)),
    [arrived, folder, inspirations, keep],
  );
  // A null folder lets every pending save through. The empty string means those in no folder, so a
  // save whose folder is null is compared as "": it shows there and not under "Cats".
  const tiles = useMemo<Tile[]>(
    () => [
      ...saves.filter((save) => folder === null || (save.folder ?? '') === folder).map((pending) => ({ pending })),
      ...shown.map((saved) => ({ saved })),
    ],
    [folder, saves, shown],
  );
  // Built from the shown saves alone, so pending ones cannot be opened large.
  const preview = useIdeaPreview(
    useMemo(() => shown.map(ideaOfSaved), [shown]),
    {
      label: 'Add to prompt',
      actionOf: ({ key }) => ({ run: () => onAdd(shown.find(({ id }) => key === `saved:${id}`)!) }),
    },
  );
  // Taken out so that the effect and the card depend on this function and not on the whole preview
  // object.
  const { open } = preview;
  // Clears the request before opening, so coming back to the wall does not open it again. The
  // change runs the effect once more, and that run ends at the null check.
  useEffect(() => {
    if (expanded === null) return;
    useInspirationsView.setState({ expanded: null });
    open(`saved:${expanded}`);
  }, [expanded, open]);

  const card = useCallback(
    (tile: Tile) =>
      'pending' in tile ? (
        <PendingTile save={tile.pending} />
      ) : (
        <SavedTile saved={tile.saved} folders={folders} onAdd={onAdd} onOpen={({ id }) => open(`saved:${id}`)} />
      ),
    [folders, onAdd, open],
  );
  return (
    <>
      <FeedColumns items={tiles} cellOf={cellOf} scroller={scroller} place={`saved:${folder}`}>
        {card}
      </FeedColumns>
      {preview.layer}
    </>
  );
}
