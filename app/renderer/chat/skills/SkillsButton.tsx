/*
 * A chip with the number of picked skills, and the popover behind it that holds the lists. The
 * skills are read here, not in the lists, so that the number can be there before the popover is
 * opened; both draw from the same store.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { HeadChip } from '../head/HeadChip.tsx';
import { SkillLists } from './SkillLists.tsx';
import { pickedCount, readSkills, useSkills } from '../../composer/menus/skillStore.ts';

/** What the agent of this project knows beside what it always knows. No `engine` while it is being looked for. */
export function SkillsButton({ engine, project }: { engine: string | undefined; project: Folder }) {
  const [open, setOpen] = useState(false);
  const kept = useSkills(pickedCount);
  useEffect(() => {
    // Runs again once an engine is found or the project changes.
    if (engine) void readSkills(project, engine);
  }, [engine, project]);
  // The lists are keyed by engine: another one mounts them anew with an empty filter, while
  // another project alone keeps what was typed.
  return (
    <Popover
      open={open}
      onOpenChange={(next) => {
        setOpen(next);
        // The chip may have been mounted for long, so each opening reads anew.
        if (next && engine) void readSkills(project, engine);
      }}
      align="end"
      collisionAvoidance={{ align: 'shift' }}
      aria-label="Skills"
      className="flex max-h-[min(520px,70vh)] w-[300px] flex-col"
      trigger={
        <HeadChip data-skills-trigger aria-label="Skills" title="Skills">
          <Icon name="catalog" size={15} />
          <span data-skills-words className="in-data-[folded~=skills]:hidden">
            Skills
          </span>
          {kept > 0 && (
            <span data-skills-kept className="flex">
              <Count>{kept}</Count>
            </span>
          )}
        </HeadChip>
      }
    >
      {engine ? (
        <SkillLists key={engine} engine={engine} project={project} />
      ) : (
        <p className="text-ink-3">Looking for agents…</p>
      )}
    </Popover>
  );
}
