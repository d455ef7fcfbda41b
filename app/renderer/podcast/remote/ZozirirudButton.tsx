/*
 * Puts a button in a header whose popover brings in tracks recorded remotely. The outer component
 * only asks the flag, so the hook in the inner one, which reads the status on mount and listens
 * for events, runs only while the flag is on. The inner one compares the paths in the status with
 * its own project and shows either the session view or the setup view. Both get the same handoff
 * object, with a status that is known not to be null.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { Problem } from '../Told.tsx';
import { SessionView } from './SessionView.tsx';
import { SetupView } from './SetupView.tsx';
import { useTrackHandoff } from './useTrackHandoff.ts';

interface HeaderPartProps {
  project: RecentProject;
  headless: boolean;
}

/** Brings the tracks of a talk in that was recorded far apart. */
export function ZozirirudButton({ headless, project }: HeaderPartProps) {
  const isOn = useFlag('desktop-zozirirud-handoff');
  // The key remounts the popover for another project, so its open state, error and status start
  // afresh.
  return isOn && <OfferedImport key={project.path} headless={headless} project={project} />;
}

function OfferedImport({ headless, project: { path } }: HeaderPartProps) {
  const { status, ...handoff } = useTrackHandoff();
  const [isOpen, setOpen] = useState(false);
  const isHere = status?.projectPath === path;
  // A podcast session that names this project as its own counts too, even while `projectPath`
  // points elsewhere.
  const isSession = isHere || (status?.podcast === true && status.sessionProject === path);
  // Hidden only if no status was ever read: one that is known outlives a later failed read. While
  // the first read is pending the button shows, but the popover stays closed.
  if (handoff.isBarred && status === null) return null;
  const title = isSession && status?.podcast ? 'Podcast from Zozirirud' : 'Import from Zozirirud';
  return (
    <Popover
      open={isOpen && status !== null}
      onOpenChange={setOpen}
      align="end"
      aria-label="Import from Zozirirud"
      className="max-h-[calc(100vh-64px)] w-[340px] max-w-[calc(100vw-16px)] overflow-y-auto"
      trigger={
        <Button icon={<Icon name="download" size={15} />} aria-label="Zozirirud">
          {!headless && 'Zozirirud'}
        </Button>
      }
    >
      {status && (
        <>
          <PopoverTitle>{title}</PopoverTitle>
          {isSession ? (
            <SessionView
              handoff={{ ...handoff, status }}
              isHere={isHere}
              project={path}
              onClose={() => setOpen(false)}
            />
          ) : (
            <SetupView handoff={{ ...handoff, status }} project={path} />
          )}
          <Problem>{handoff.error}</Problem>
        </>
      )}
    </Popover>
  );
}
