/*
 * Offers renaming and deleting for one folder. Rename just leaves a mark in a ref, and onRename
 * follows once the menu has closed; deleting goes straight to the desktop side. The trigger stays
 * visible while the menu is open, even when pointer and focus have left the card.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useRef, useState } from 'react';
import { tellFailure, tellWithUndo } from '../saving.ts';

async function deleteFolder(name: string) {
  try {
    const deleted = await desktop.inspirations.deleteFolder(name);
    // What deleteFolder returned is held in this closure, and Undo hands it back to restoreFolder.
    tellWithUndo(`Deleted folder ${name}`, () => desktop.inspirations.restoreFolder(deleted));
  } catch (failure) {
    tellFailure(failure, "Couldn't delete that folder");
  }
}

/** On a folder's card, while somebody turns to it. */
export function FolderActionsMenu({ name, onRename }: { name: string; onRename: () => void }) {
  const [open, setOpen] = useState(false);
  const wantsRename = useRef(false);
  return (
    <DropdownMenu
      open={open}
      onOpenChange={setOpen}
      onOpenChangeComplete={(isOpen) => {
        if (isOpen || !wantsRename.current) return;
        // Cleared first, or the next close without a choice would start a rename again.
        wantsRename.current = false;
        requestAnimationFrame(onRename);
      }}
      aria-label={`Actions for folder ${name}`}
      trigger={
        <IconButton
          label={`Actions for folder ${name}`}
          hint={false}
          className={`rounded-full! bg-scrim-film text-film! ${open ? '' : 'opacity-0 group-focus-within/folder:opacity-100 group-hover/folder:opacity-100'}`}
        >
          <Icon name="more" />
        </IconButton>
      }
    >
      <MenuItem onClick={() => (wantsRename.current = true)}>Rename</MenuItem>
      <MenuSeparator />
      <MenuItem tone="danger" onClick={() => void deleteFolder(name)}>
        Delete folder
      </MenuItem>
    </DropdownMenu>
  );
}
