/*
 * Puts the further actions for one clip behind a button: changing it in a dialog, or making a
 * version from it through the clip store.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { ClipDialog } from './ClipDialog.tsx';
import { makeClipVersions } from './clipStore.ts';

export function ClipMenu({ clip, project }: { project: Folder; clip: PodcastClip }) {
  // The dialog is mounted only while this is true, so each opening fills its fields from the clip
  // as it is then, and cancelled edits are gone. It stands beside the menu and not inside it, so
  // it does not depend on the menu staying open.
  const [isChanging, setChanging] = useState(false);
  return (
    <>
      <DropdownMenu
        aria-label={`More about ${clip.title}`}
        align="end"
        trigger={
          <IconButton size="tool" label={`More about ${clip.title}`}>
            <Icon name="more" size={15} />
          </IconButton>
        }
      >
        <MenuItem icon={<Icon name="edit" />} onClick={() => setChanging(true)}>
          Change
        </MenuItem>
        <MenuItem icon={<Icon name="branch" />} onClick={() => void makeClipVersions(project, [clip.id])}>
          Make a version of its own
        </MenuItem>
      </DropdownMenu>
      {isChanging && <ClipDialog project={project} clip={clip} onClose={() => setChanging(false)} />}
    </>
  );
}
