/*
 * Builds the submenu that puts a project into a folder of the list, into a new one, or into none.
 * The folders are read from the useListView store, and each choice passes the project's path on,
 * with null in place of a folder's id to take it out.
 */
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useListView } from './listView.ts';
import { moveToFolder, moveToNewFolder } from './moveToFolder.ts';

export function MoveToFolder({ path }: { path: Folder }) {
  const folders = useListView((view) => view.folders);
  // Undefined while no folder lists the path, and then the entry for taking it out is left out. If
  // several listed it, the first would count.
  const own = folders.find(({ paths }) => paths.includes(path));
  return (
    <Submenu label="Move to folder">
      {folders.length > 0 && (
        <>
          <MenuRadioGroup
            value={own?.id ?? ''}
            onChange={(id: string) => moveToFolder(path, id)}
            options={folders.map(({ id, name }) => ({
              value: id,
              label: <span className="max-w-56 truncate">{name}</span>,
            }))}
          />
          <MenuSeparator />
        </>
      )}
      <MenuItem onClick={() => moveToNewFolder(path)}>New folder</MenuItem>
      {own && <MenuItem onClick={() => moveToFolder(path, null)}>Take out of folder</MenuItem>}
    </Submenu>
  );
}
