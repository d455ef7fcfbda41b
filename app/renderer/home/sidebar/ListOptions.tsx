import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useRef } from 'react';
import { makeFolder } from '../projects/listView.ts';
import { SortChoice } from '../projects/SortChoice.tsx';

/** How the projects are ordered, and a new folder for them. `hasFolders`: not among those that are archived. */
export function ListOptions({ hasFolders }: { hasFolders: boolean }) {
  const wantsFolder = useRef(false);
  return (
    <DropdownMenu
      align="end"
      aria-label="Project options"
      // The menu gives the focus back as it goes; the new folder's name takes it after that.
      onOpenChangeComplete={(open) => {
        if (open || !wantsFolder.current) return;
        wantsFolder.current = false;
        requestAnimationFrame(makeFolder);
      }}
      trigger={
        <IconButton size="tool" label="Project options" data-projects-menu>
          <Icon name="more" size={15} />
        </IconButton>
      }
    >
      <SortChoice />
      {hasFolders && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="folderPlus" size={15} />} onClick={() => (wantsFolder.current = true)}>
            New folder
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}
