/*
 * Offers a project's pictures in a dropdown and hands back the chosen one as an address written
 * for a given page. Opening the menu reads the media list into state, the items are drawn from
 * that state, and a click turns the item's path into an address with addressFrom.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { listProjectMedia } from '../../media/projectMedia.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { addressFrom } from '../../studio/saves/filmFiles.ts';

interface PictureMenuProps {
  /** The address is written for this page. */
  page: ProjectPath;
  disabled: boolean;
  onPick: (address: string) => void;
}

/** The pictures of the project. */
export function PictureMenu({ page, disabled, onPick }: PictureMenuProps) {
  const { id } = useFilm();
  const [pictures, setPictures] = useState<readonly ListedMedia[]>([]);
  // Runs at each opening, so pictures added since the last one appear. Media marked as missing is
  // left out, and a failed read is logged and leaves the former list standing.
  const read = () =>
    listProjectMedia(id).then(
      (media) => setPictures(media.filter(({ kind, missing }) => kind === 'image' && !missing)),
      (failure: unknown) => console.warn('[variables]', failure),
    );
  return (
    <DropdownMenu
      align="end"
      onOpenChange={(open) => open && void read()}
      trigger={
        <IconButton size="mini" label="Choose a picture" disabled={disabled}>
          <Icon name="image" size={13} />
        </IconButton>
      }
    >
      {pictures.length === 0 && <MenuItem disabled>No pictures in this project yet</MenuItem>}
      {pictures.map(({ path, name }) => (
        <MenuItem key={path} onClick={() => onPick(addressFrom(page, path))}>
          {name}
        </MenuItem>
      ))}
    </DropdownMenu>
  );
}
