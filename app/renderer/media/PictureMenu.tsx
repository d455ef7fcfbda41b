/*
 * Draws a button whose menu lists a project's images and hands the path of the chosen one to the
 * caller. The list is read again at each opening and kept in component state, so the earlier one
 * stays on view until the new one arrives. A failed read is reported and leaves the list as it
 * was.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState, type ComponentProps } from 'react';
import { noteError } from '../frame/reports.ts';
import { MediaPicture } from './MediaPicture.tsx';
import { listProjectMedia } from './projectMedia.ts';

/**
 * The remaining button props go on to the trigger; `size` also sets the icon, 13 for 'mini' and 15
 * otherwise.
 */
interface PictureMenuProps extends Pick<ComponentProps<typeof IconButton>, 'disabled' | 'size'> {
  projectId: string;
  label: string;
  onPick: (path: ProjectPath) => void;
}

/** The pictures of the project. */
export function PictureMenu({ projectId, label, onPick, ...button }: PictureMenuProps) {
  // Starts empty, so the "No pictures" line also shows while the first read is still under way.
  const [pictures, setPictures] = useState<readonly ListedMedia[]>([]);
  const read = () =>
    listProjectMedia(projectId).then(
      (media) => setPictures(media.filter(({ kind, missing }) => kind === 'image' && !missing)),
      (failure: unknown) => noteError(failure, 'pictureMenu'),
    );
  return (
    <DropdownMenu
      align="end"
      onOpenChange={(open) => open && void read()}
      trigger={
        <IconButton label={label} {...button}>
          <Icon name="image" size={button.size === 'mini' ? 13 : 15} />
        </IconButton>
      }
    >
      {pictures.length === 0 && <MenuItem disabled>No pictures in this project yet</MenuItem>}
      {pictures.map((item) => (
        <MenuItem
          key={item.path}
          icon={<MediaPicture bare item={item} projectId={projectId} className="h-5 w-8 flex-none rounded-[4px]!" />}
          onClick={() => onPick(item.path)}
        >
          {item.name}
        </MenuItem>
      ))}
    </DropdownMenu>
  );
}
