/*
 * Shows a closed folder as a small grid of its first files, with the counts above. Pressing a
 * picture hands its file to `onOpen`; the tile for the rest calls `onShowAll`. Missing files are
 * shown but cannot be pressed.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { MediaPicture } from '../../media/MediaPicture.tsx';
import type { MediaFolder } from './mediaTree.ts';

/** Three rows of three. */
const MOST = 9;

interface MediaFolderPeekProps {
  folder: MediaFolder;
  projectId: string;
  onOpen: (item: ListedMedia) => void;
  onShowAll: () => void;
}

/** The first files of a closed folder. */
export function MediaFolderPeek({ folder, onOpen, onShowAll, projectId }: MediaFolderPeekProps) {
  const { count, files, folders, label } = folder;
  // The last place is given up for the tile when not everything fits: 9 files fill the grid, 10
  // give 8 pictures and `+2`.
  const shown = files.slice(0, count > MOST ? MOST - 1 : MOST);
  // Reckoned from `count` and not from `files`, so the tile also appears when the folder counts
  // more than it lists: a count of 5 with 3 files gives `+2`.
  const more = count - shown.length;
  return (
    <div data-folder-card>
      <p className="flex items-center gap-1.5 px-1 pt-0.5 pb-1.5 text-tool">
        <Icon name="folder" size={15} />
        <b className="truncate font-strong">{label}</b>
        <span className="ml-auto flex-none text-ink-3 tabular-nums">
          {count === 1 ? '1 file' : `${count} files`}
          {folders.length > 0 && (folders.length === 1 ? ' · 1 folder' : ` · ${folders.length} folders`)}
        </span>
      </p>
      <ul className="grid grid-cols-3 gap-1.5">
        {shown.map((item) => (
          <li key={item.path} data-card-item={item.path} title={item.name}>
            <button
              type="button"
              aria-label={`Show ${item.name}`}
              disabled={item.missing}
              onClick={() => onOpen(item)}
              className="block w-full"
            >
              <MediaPicture item={item} projectId={projectId} className="aspect-16/10" />
            </button>
          </li>
        ))}
        {more > 0 && (
          <li>
            <button
              type="button"
              data-card-more
              aria-label={`Show all ${more} more in the tree`}
              onClick={onShowAll}
              className="grid aspect-16/10 w-full place-items-center rounded-[8px] bg-hover text-tool text-ink-2 tabular-nums hover:bg-press"
            >
              +{more}
            </button>
          </li>
        )}
      </ul>
    </div>
  );
}
