/*
 * Draws what stands above a wall: the folder strip, the tiles for adding something on the saved
 * tab, and a heading. A failed read of the current tab's source replaces all of it with the reason
 * and a way to try again.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { readSaved, useSaved } from '../../inspirations/savedStore.ts';
import { readLibrary, useLibrary } from '../feed/momentsStore.ts';
import { LinkTile, UploadTile } from './AddTiles.tsx';
import { FolderStrip } from './FolderStrip.tsx';
import { openFolder, type InspirationsTab } from './inspirationsView.ts';

/** Folders, ways to add something, and what the wall below them shows. */
export function WallTop({ folder, tab }: { tab: InspirationsTab; folder: string | null }) {
  const { folders, inspirations, state: ofSaved } = useSaved();
  const ofLibrary = useLibrary((library) => library.state);
  // Just the source of the current tab can bring up the failure, so the library is still headed as
  // usual when the saves could not be read.
  const state = tab === 'library' ? ofLibrary : ofSaved;
  if (state.at === 'failed')
    return (
      <p role="alert" className="pb-3 text-body text-failed">
        {state.sentence}{' '}
        <TextButton onClick={() => void (tab === 'library' ? readLibrary : readSaved)()}>Try again</TextButton>
      </p>
    );
  // Holds for the library tab too, as the strip there is drawn from the saves' folders.
  if (ofSaved.at === 'reading') return null;
  // The empty string needs its own test because ?? lets it through: "" gives "Not in a folder",
  // null gives "All saved", and "Cats" stays "Cats".
  const title = folder === '' ? 'Not in a folder' : (folder ?? 'All saved');
  return (
    <>
      {(tab === 'saved' || folders.length > 0) && (
        <FolderStrip saved={inspirations} folders={folders} open={folder} onOpen={openFolder}>
          {tab === 'saved' && (
            <>
              <UploadTile folder={folder} />
              <LinkTile folder={folder} />
            </>
          )}
        </FolderStrip>
      )}
      <div className="flex items-baseline gap-3 pb-2.5">
        <h2 className="truncate text-body font-strong">{tab === 'library' ? 'All inspirations' : title}</h2>
        {folder !== null && (
          <TextButton className="text-tool" onClick={() => openFolder(null)}>
            Show all saved
          </TextButton>
        )}
      </div>
    </>
  );
}
