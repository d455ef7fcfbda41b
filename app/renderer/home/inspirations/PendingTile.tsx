/*
 * Draws one save that has not arrived: a shimmer while it is under way, or the reason and what can
 * be done once it is refused. The key of a save may be a link, and readLink decides which it is;
 * without a link there is no "Try again", just "Remove", which drops the entry from the pending
 * saves.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { CAPTION, type WallCell } from '../feed/columns/layOutColumns.ts';
import { dropPending, type PendingSave } from './pendingSaves.ts';
import { readLink, saveLink } from './saveLink.ts';

/**
 * The prefix keeps these keys apart from those of saved tiles, which are bare ids. The shape
 * agrees with the aspect-video box in the tile: a column 320 wide reserves 180 for the picture,
 * and the caption comes on top.
 */
export const pendingCell = ({ key, name }: PendingSave): WallCell => ({
  key: `pending:${key}`,
  name,
  shape: 16 / 9,
  caption: CAPTION,
});

/** Something on its way into the saved ones, or a link that could not get there. */
export function PendingTile({ save: { folder, key, name, refused } }: { save: PendingSave }) {
  const link = readLink(key);
  return (
    <div data-pending-save={refused ? 'refused' : 'saving'} aria-busy={!refused}>
      {refused ? (
        <div className="flex aspect-video flex-col justify-center gap-1.5 rounded-panel bg-sunk p-3 text-tool">
          <p role="alert" className="line-clamp-3 text-failed">
            {refused}
          </p>
          <span className="flex gap-3">
            {link && <TextButton onClick={() => void saveLink(link, folder, 'link')}>Try again</TextButton>}
            <TextButton onClick={() => dropPending(key)}>Remove</TextButton>
          </span>
        </div>
      ) : (
        <Shimmer className="aspect-video rounded-panel" />
      )}
      <p className="mx-0.5 flex items-center gap-1.5 pt-1.5 text-tool leading-4 text-ink-3" title={name}>
        {link && <Icon name="link" size={12} className="flex-none" />}
        <span className="truncate">{refused ? name : `Saving ${name}`}</span>
      </p>
    </div>
  );
}
