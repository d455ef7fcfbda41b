/*
 * Shows the folders of saved inspirations as a row of cards that scrolls sideways, with room for
 * other tiles before them and a tile for a new folder at the end. The parent owns which folder is
 * open; the strip reports presses and renames through `onOpen`. Folders are told apart by name
 * alone, so a rename also has to move the open choice along.
 */
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { ReactNode } from 'react';
import { FolderActionsMenu } from '../../inspirations/folders/FolderActionsMenu.tsx';
import { FolderCover } from '../../inspirations/folders/FolderCover.tsx';
import { useFolderDrop } from '../../inspirations/folders/useFolderDrop.ts';
import { useRenameField } from '../../inspirations/folders/useRenameField.tsx';
import { inFolder } from '../../inspirations/savedStore.ts';
import { NewFolderTile } from './AddTiles.tsx';

interface FolderStripProps {
  saved: readonly Inspiration[];
  folders: readonly string[];
  /**
   * The name of the open folder, or null when none is open.
   */
  open: string | null;
  onOpen: (folder: string | null) => void;
  /** Before the folders. */
  children?: ReactNode;
}

/** The person's folders as cards, and ways to add something. */
export function FolderStrip({ children, folders, onOpen, open, saved }: FolderStripProps) {
  // One hook serves the whole strip: each card gets its own target from it, and the card whose
  // name equals `over` is outlined.
  const drop = useFolderDrop(open);
  return (
    <div className="-m-1 flex gap-3.5 overflow-x-auto p-1 pb-6 [scrollbar-width:thin]">
      {children}
      {folders.map((name) => (
        <FolderCard
          key={name}
          name={name}
          inside={inFolder(saved, name)}
          isOpen={open === name}
          isOver={drop.over === name}
          target={drop.target(name)}
          onOpen={() => onOpen(open === name ? null : name)}
          onRenamed={(to) => open === name && onOpen(to)}
        />
      ))}
      <NewFolderTile />
    </div>
  );
}

interface FolderCardProps {
  name: string;
  /**
   * The saved inspirations that lie in this folder, used for the cover and the count.
   */
  inside: readonly Inspiration[];
  isOpen: boolean;
  isOver: boolean;
  /**
   * Spread onto the outermost element, so the whole card takes a drop, its name included.
   */
  target: object;
  /**
   * Works as a switch: the strip passes null on if this folder is the open one.
   */
  onOpen: () => void;
  /**
   * Called with the new name. The strip acts on it only for the open folder, whose old name would
   * otherwise stay chosen although no card bears it.
   */
  onRenamed: (name: string) => void;
}

/**
 * The menu starts the renaming with the element that holds the name, found through the
 * `data-folder` attribute. A name may contain quotes or other signs with a meaning in selectors,
 * so it is escaped there.
 */
function FolderCard({ inside, isOpen, isOver, name, onOpen, onRenamed, target }: FolderCardProps) {
  // While `field` is set it stands in place of the name; the count beside it stays.
  const { field, start } = useRenameField(name, {
    label: `Name of folder ${name}`,
    async rename(to) {
      // Waited for, so that a rename that fails throws here and the open folder keeps its old
      // name.
      await desktop.inspirations.rename({ folder: name, to });
      onRenamed(to);
    },
  });
  return (
    <div {...target} data-folder={name} className="group/folder relative w-[148px] flex-none">
      <button
        type="button"
        aria-label={`Folder ${name}, ${inside.length}`}
        aria-pressed={isOpen}
        onClick={onOpen}
        className={`block w-full rounded-panel transition-[outline-color] aria-pressed:outline-2 aria-pressed:outline-offset-2 aria-pressed:outline-ink ${isOver ? 'outline-2 outline-offset-2 outline-focus' : ''}`}
      >
        <FolderCover inspirations={inside} />
      </button>
      <span className="absolute top-1.5 right-1.5">
        <FolderActionsMenu
          name={name}
          onRename={() => start(document.querySelector(`[data-folder="${CSS.escape(name)}"] [data-folder-name]`))}
        />
      </span>
      <div data-folder-name className="flex items-baseline gap-2 px-0.5 pt-1.5 text-tool">
        {field || (
          <span title={name} className="min-w-0 flex-1 truncate">
            {name}
          </span>
        )}
        <Count>{inside.length}</Count>
      </div>
    </div>
  );
}
