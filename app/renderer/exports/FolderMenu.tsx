/*
 * Shows the current export folder on a button that opens a menu of the offered ones. All of its
 * data and both actions come from the folder model; a pick goes to `folder.use`, and the last item
 * to `folder.choose`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { ExportFolderModel } from './useExportFolder.ts';

/** Where films are saved, and the other folders that are offered. */
export function FolderMenu({ folder }: { folder: ExportFolderModel }) {
  const { canChoose, folders } = folder;
  // Until the folders are known, an empty box of the button's height holds the place, so the foot
  // does not jump when they arrive.
  if (!folders) return <span className="h-control" />;
  // Folders are told apart by path, since two may share a name; the path is also the tooltip. A
  // missing folder shows "Not there" in place of its free space. Free space is hidden only when
  // undefined, so a full disk still shows, and `Math.floor` keeps the figure from being rounded
  // up.
  const { current, offered } = folders;
  return (
    <DropdownMenu
      aria-label="Export folder"
      side="top"
      trigger={
        <button
          type="button"
          title={current.path}
          className="flex h-control w-full items-center gap-[7px] rounded-control px-0.5 text-left transition-colors hover:bg-hover"
        >
          <Icon name="folder" size={15} className="flex-none text-ink-2" />
          <span className="min-w-0 flex-1 truncate">{current.name}</span>
          {current.missing ? (
            <span className="text-failed">Not there</span>
          ) : (
            current.freeBytes !== undefined && (
              <span className="figures whitespace-nowrap text-ink-3 @max-[180px]:hidden">
                {fileSize(current.freeBytes, Math.floor)} free
              </span>
            )
          )}
          <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
        </button>
      }
    >
      <MenuRadioGroup
        value={current.path}
        options={offered.map(({ name, path }) => ({ value: path, label: <span title={path}>{name}</span> }))}
        onChange={(path) => void folder.use(path)}
      />
      {canChoose && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="folderPlus" size={15} />} onClick={() => void folder.choose()}>
            Choose folder…
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}
