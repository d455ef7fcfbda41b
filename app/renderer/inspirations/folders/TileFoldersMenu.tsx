/*
 * Shows a checkbox per folder for one saved idea and writes a change at once. The checks come from
 * the idea's own list in the props, not from local state, so they move when the parent passes the
 * changed idea. Making a new folder is left to the parent through onNewFolder.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { track } from '../../frame/reports.ts';
import { tellFailure } from '../saving.ts';

interface TileFoldersMenuProps {
  inspiration: Inspiration;
  /** In the person's order. */
  folders: readonly string[];
  onOpenChange: (open: boolean) => void;
  onNewFolder: () => void;
}

/** Files a saved idea into folders. */
export function TileFoldersMenu({ folders, inspiration, onNewFolder, onOpenChange }: TileFoldersMenuProps) {
  const { folders: own, id, title } = inspiration;
  const label = `Folders: ${title}`;

  async function toggle(folder: string) {
    // Read before the call, since it picks both the new list and whether an adding is reported.
    const isIn = own.includes(folder);
    try {
      // The full new list is sent, not the difference: from A and B, pressing A sends B, and
      // pressing C sends A, B and C. Taking out the last one sends an empty list, and inFolder
      // then counts the idea as loose.
      await desktop.inspirations.setFolders(id, isIn ? own.filter((one) => one !== folder) : [...own, folder]);
      if (!isIn) track('inspiration_added_to_folder:menu');
    } catch (failure) {
      tellFailure(failure, "Couldn't move that inspiration");
    }
  }
  return (
    <DropdownMenu
      aria-label={label}
      align="end"
      className="max-h-(--available-height) overflow-y-auto"
      onOpenChange={onOpenChange}
      trigger={
        <button
          type="button"
          aria-label={label}
          title="Folders"
          className="grid size-control place-items-center rounded-full bg-scrim-film text-film"
        >
          <Icon name="folder" size={15} />
        </button>
      }
    >
      {folders.map((folder) => (
        <CheckboxMenuItem key={folder} checked={own.includes(folder)} onCheckedChange={() => void toggle(folder)}>
          <span className="truncate">{folder}</span>
        </CheckboxMenuItem>
      ))}
      <MenuItem icon={<Icon name="folderPlus" size={15} />} onClick={onNewFolder}>
        New folder
      </MenuItem>
    </DropdownMenu>
  );
}
