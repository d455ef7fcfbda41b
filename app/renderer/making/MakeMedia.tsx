import { Button } from '@vantora/kit/controls/Button.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { isAskedFirst } from '../account/signInFor.ts';
import { useCreationKinds } from './creationHistory.ts';
import { startCreation } from './startCreation.ts';
import { WordsBar } from './WordsBar.tsx';

/** Asks for media that come to the project's others. Not there where nothing can be made. */
export function MakeMedia({ project }: { project: { id: string; path: Folder } }) {
  const [open, setOpen] = useState(false);
  if (useCreationKinds().length === 0) return null;
  return (
    <Popover
      open={open}
      onOpenChange={(wanted) => (wanted || !isAskedFirst()) && setOpen(wanted)}
      align="start"
      aria-label="Make media"
      className="w-[372px] max-w-[calc(100vw-20px)] p-0!"
      trigger={
        <Button size="tool" data-make-media className="px-1.5!">
          Make
        </Button>
      }
    >
      <WordsBar
        project={project}
        label="Add to the project"
        onMake={(ask) => startCreation(project.path, ask, crypto.randomUUID())}
        onClose={() => setOpen(false)}
      />
    </Popover>
  );
}
