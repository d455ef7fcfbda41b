import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { useCreationKinds } from './creationHistory.ts';
import { startCreation } from './startCreation.ts';
import { WordsPopover } from './WordsPopover.tsx';

/** The project whose words bar is open on the shelf. */
export const useMakeMedia = create<{ open: Folder | null }>(() => ({ open: null }));

/** Asks for media that come to the project's others. Not there where nothing can be made. */
export function MakeMedia({ project }: { project: { id: string; path: Folder } }) {
  const open = useMakeMedia((state) => state.open === project.path);
  const setOpen = (isOpen: boolean) => useMakeMedia.setState({ open: isOpen ? project.path : null });
  if (useCreationKinds().length === 0) return null;
  return (
    <WordsPopover
      open={open}
      onOpenChange={setOpen}
      align="start"
      aria-label="Make media"
      width="w-[372px]"
      trigger={
        <Button size="tool" data-make-media className="px-1.5!">
          Make
        </Button>
      }
      bar={{
        project,
        label: 'Add to the project',
        onMake: (ask, id) => startCreation(project.path, ask, id),
        onClose: () => setOpen(false),
      }}
    />
  );
}
