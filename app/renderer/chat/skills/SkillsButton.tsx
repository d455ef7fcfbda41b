import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { SkillLists } from './SkillLists.tsx';
import { pickedCount, readSkills, useSkills } from './skillStore.ts';

/** What the agent of this project knows beside what it always knows. */
export function SkillsButton({ engine, project }: { engine: string; project: Folder }) {
  const [open, setOpen] = useState(false);
  const kept = useSkills(pickedCount);
  useEffect(() => void readSkills(project, engine), [engine, project]);
  return (
    <Popover
      open={open}
      onOpenChange={(next) => {
        setOpen(next);
        if (next) void readSkills(project, engine);
      }}
      align="end"
      aria-label="Skills"
      className="flex max-h-[min(520px,70vh)] w-[300px] flex-col"
      trigger={
        <button
          type="button"
          data-skills-trigger
          aria-label="Skills"
          className="flex h-tool flex-none items-center gap-[5px] rounded-control px-[7px] text-tool font-medium text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-press"
        >
          <Icon name="catalog" size={15} />
          <span data-skills-words className="@max-[320px]:hidden">
            Skills
          </span>
          {kept > 0 && <Count>{kept}</Count>}
        </button>
      }
    >
      <SkillLists engine={engine} project={project} />
    </Popover>
  );
}
