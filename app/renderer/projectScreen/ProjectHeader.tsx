/*
 * Draws the bar at the top of a project: the way home and the film's name on the left, tools on
 * the right, and the mark in the middle. What else stands on either side comes from
 * `projectParts`, whose entries are rendered in their own order and each get the project and
 * `headless`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { VantoraMark } from '../frame/VantoraMark.tsx';
import { useWindowWidth } from '../studio/layout/windowSize.ts';
import { fitHeaderLogo } from './fitHeaderLogo.ts';
import { ProjectName } from './ProjectName.tsx';
import { projectParts } from './projectParts.tsx';

interface ProjectHeaderProps {
  project: RecentProject;
  /** Absent where the page reaches this project alone. */
  onBack: (() => void) | undefined;
}

/** Screen pixels. Below them the buttons would leave too little of the film's name. */
const ROOMY = 960;

export function ProjectHeader({ project, onBack }: ProjectHeaderProps) {
  // At 960 pixels the parts still get false, at 959 true. The header only passes this on; what
  // becomes shorter is up to each part.
  const headless = useWindowWidth() < ROOMY;
  // The mark lies outside the row's flow and lets clicks through, so it takes no room from the
  // buttons. Its `data-fit` value hides it whole or only its `b` element.
  return (
    <header ref={fitHeaderLogo} className="drag-region relative flex h-11 flex-none items-center px-2.5 text-read">
      <div className="no-drag clear-of-buttons-left flex min-w-0 items-center gap-0.5">
        {onBack ? (
          <>
            <Button icon={<Icon name="chevronLeft" size={15} />} onClick={onBack} className="text-read text-ink-2">
              Home
            </Button>
            <span aria-hidden className="text-ink-3">
              /
            </span>
            <ProjectName project={project} />
          </>
        ) : (
          <h1 className="cut-wide truncate px-2 font-title">{project.name}</h1>
        )}
        {Object.entries(projectParts.title).map(([name, Part]) => (
          <Part key={name} project={project} headless={headless} />
        ))}
      </div>
      <div className="no-drag clear-of-buttons-right ml-auto flex flex-none items-center gap-1 pl-4">
        {Object.entries(projectParts.header).map(([name, Part]) => (
          <Part key={name} project={project} headless={headless} />
        ))}
      </div>
      <span className="pointer-events-none absolute left-1/2 flex -translate-x-1/2 transition-opacity duration-(--time-move) data-[fit=none]:invisible data-[fit=none]:opacity-0 data-[fit=sign]:[&_b]:hidden">
        <VantoraMark />
      </span>
    </header>
  );
}
