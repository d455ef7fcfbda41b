/*
 * Lets the person pick which part of the saved ideas is shown, and make a folder in the same row.
 * The open folder is held by the parent: a press hands null, a folder's name or "" to onOpen, and
 * the chip whose value equals `open` looks pressed. Chips of real folders also take drops through
 * useFolderDrop; the other two don't.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { useState, type ComponentProps, type ReactNode } from 'react';
import { inFolder } from '../savedStore.ts';
import { FolderChipCover } from './FolderCover.tsx';
import { NewFolderField } from './NewFolderField.tsx';
import { useFolderDrop } from './useFolderDrop.ts';

interface FolderChipsProps {
  saved: readonly Inspiration[];
  /** In the person's order. */
  folders: readonly string[];
  /** Null: everything. "": what lies in no folder. */
  open: string | null;
  onOpen: (folder: string | null) => void;
  /** Off in a menu whose words must keep the focus. */
  canMake?: boolean;
}

/** Folders of the saved ideas, in a row; what is dragged onto one lies in it. */
export function FolderChips({ canMake = true, folders, onOpen, open, saved }: FolderChipsProps) {
  const { over, target } = useFolderDrop(open);
  const [naming, setNaming] = useState(false);
  // The chip for these shows just when there are folders too; without them it would count the same
  // ideas as Everything.
  const loose = inFolder(saved, '').length;
  // `more` comes last in the props, so it adds drop handlers to the common ones. Its children are
  // placed by hand, because children written in JSX replace those of a spread.
  const chip = (folder: string | null, name: string, count: number, more: Partial<ChipProps> = {}) => (
    <Chip key={folder ?? 'everything'} aria-pressed={open === folder} onClick={() => onOpen(folder)} {...more}>
      {more.children}
      <span className="max-w-40 truncate">{name}</span>
      <Count>{count}</Count>
    </Chip>
  );
  return (
    <div role="group" aria-label="Folders" className="flex flex-wrap items-center gap-1">
      {chip(null, 'Everything', saved.length)}
      {folders.map((folder) => {
        // An idea in two folders counts in both: with 3 saved, one in A and B and one in A, A
        // shows 2, B 1 and the loose chip 1, which is 4 in sum.
        const inside = inFolder(saved, folder);
        return chip(folder, folder, inside.length, {
          ...target(folder),
          ...(over === folder && { 'data-over': '' }),
          children: <FolderChipCover inspirations={inside} />,
        });
      })}
      {folders.length > 0 && loose > 0 && chip('', 'Not in a folder', loose)}
      {canMake &&
        (naming ? (
          <NewFolderField onDone={() => setNaming(false)} />
        ) : (
          <Chip onClick={() => setNaming(true)}>
            <Icon name="folderPlus" size={14} />
            New folder
          </Chip>
        ))}
    </div>
  );
}

type ChipProps = ComponentProps<'button'> & { 'data-over'?: string; children?: ReactNode };

function Chip({ children, ...button }: ChipProps) {
  return (
    <button
      type="button"
      {...button}
      className="inline-flex h-control items-center gap-1.5 rounded-control px-2 text-tool font-strong text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink data-over:bg-press data-over:text-ink"
    >
      {children}
    </button>
  );
}
