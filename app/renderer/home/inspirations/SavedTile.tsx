/*
 * Draws one saved inspiration as a card that can be opened, dragged, filed into folders, renamed,
 * removed or added to the prompt. The caption below the picture has three states: a field for a
 * new folder's name, a field for a new title, or the name as a button. Changes go out through the
 * desktop bridge or unsave, and the tile shows what its saved prop says.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { track } from '../../frame/reports.ts';
import { dragSource } from '../../inspirations/folders/draggedIdea.ts';
import { NewFolderField } from '../../inspirations/folders/NewFolderField.tsx';
import { TileFoldersMenu } from '../../inspirations/folders/TileFoldersMenu.tsx';
import { useRenameField } from '../../inspirations/folders/useRenameField.tsx';
import { clipOf, pictureOf } from '../../inspirations/savedStore.ts';
import { tellFailure, unsave } from '../../inspirations/saving.ts';
import { AddToPromptButton } from '../feed/cards/AddToPromptButton.tsx';
import { ClipCard } from '../feed/cards/ClipCard.tsx';
import { CAPTION, type WallCell } from '../feed/columns/layOutColumns.ts';
import { itemShape } from '../feed/feedItem.ts';

/**
 * Takes the first that is known: the save's own shape, that of its moment, that of its template,
 * and last 16 / 9. A save with shape 0.5 keeps 0.5 even if it has a moment; a bare link without a
 * shape gets about 1.78.
 */
export function savedShape({ moment, shape, template }: Inspiration): number {
  return shape ?? (moment ? itemShape({ moment }) : template ? itemShape({ template }) : 16 / 9);
}

/**
 * Uses savedShape just as the card does, so the room laid out in the column fits the picture drawn
 * in it.
 */
export const savedCell = (saved: Inspiration): WallCell => ({
  key: saved.id,
  name: saved.title,
  shape: savedShape(saved),
  caption: CAPTION,
});

/**
 * Here folders are the names the menu can offer; those that the save is already in are in
 * saved.folders.
 */
interface SavedTileProps {
  saved: Inspiration;
  folders: readonly string[];
  onAdd: (saved: Inspiration) => void;
  onOpen: (saved: Inspiration) => void;
}

/** Something that the person keeps; it can be dragged onto a folder. */
export function SavedTile({ folders, onAdd, onOpen, saved }: SavedTileProps) {
  const { id, title, url } = saved;
  // Stands in for an empty title in labels and in the caption. The rename field gets the raw title
  // instead, so "Untitled" is not offered as if someone had written it.
  const name = title || 'Untitled';
  const [menuOpen, setMenuOpen] = useState(false);
  // While true, the field for a new folder takes the caption's place, ahead of a rename that may
  // be open.
  const [naming, setNaming] = useState(false);
  const { field, startAt } = useRenameField(title, {
    label: `Name of ${name}`,
    rename: (to) => desktop.inspirations.rename({ id, title: to }),
  });
  // Files the save into a folder that was just made. A failure is told to the person here and not
  // thrown on, which is why the caller can drop the promise.
  async function fileIn(folder: string) {
    try {
      // The present folders are sent along with the new one, so a save in "Cats" that is filed
      // into "Dogs" is sent as both.
      await desktop.inspirations.setFolders(id, [...saved.folders, folder]);
      // Comes after the await, so a move that failed is not counted.
      track('inspiration_added_to_folder:menu');
    } catch (failure) {
      tellFailure(failure, "Couldn't move that inspiration");
    }
  }
  // A click's detail is 0 when it came from the keyboard, and the remove button passes that on to
  // unsave. Naming a folder starts one frame after the menu's choice.
  return (
    <ClipCard
      id={`saved:${id}`}
      still={pictureOf(saved)}
      clip={clipOf(saved)}
      shape={savedShape(saved)}
      label={`Expand: ${name}`}
      onPress={() => onOpen(saved)}
      drag={dragSource({ saved: id })}
      placeholder={
        <span className="grid size-full place-items-center gap-1 bg-sunk p-3 text-tool text-ink-3">
          <span className="max-w-full truncate">
            {url ? new URL(url).hostname.replace(/^www\./, '') : 'No picture'}
          </span>
        </span>
      }
      badge={
        url && (
          <span className="grid size-5 place-items-center rounded-[5px] bg-scrim-film text-film">
            <Icon name="link" size={12} />
          </span>
        )
      }
      restCorner={menuOpen}
      corner={
        <>
          <TileFoldersMenu
            inspiration={saved}
            folders={folders}
            onOpenChange={setMenuOpen}
            onNewFolder={() => requestAnimationFrame(() => setNaming(true))}
          />
          <button
            type="button"
            aria-label={`Remove from Inspirations: ${name}`}
            title="Remove from Inspirations"
            onClick={({ detail }) => void unsave(saved, 'saved', detail === 0)}
            className="grid size-control place-items-center rounded-full bg-film text-on-film"
          >
            <Icon name="bookmark" size={15} />
          </button>
        </>
      }
      action={<AddToPromptButton name={name} onAdd={() => onAdd(saved)} />}
    >
      <div className="mx-0.5 pt-1.5 text-tool leading-4" style={{ height: CAPTION }}>
        {naming ? (
          <NewFolderField onDone={() => setNaming(false)} onMade={(folder) => void fileIn(folder)} />
        ) : (
          field || (
            <button
              type="button"
              title={`${name}. Press to rename`}
              onClick={startAt}
              className="block w-full truncate rounded-clip text-left text-ink-2 hover:text-ink"
            >
              {name}
            </button>
          )
        )}
      </div>
    </ClipCard>
  );
}
