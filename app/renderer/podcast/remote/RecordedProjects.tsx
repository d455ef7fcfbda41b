/*
 * Lists the person's projects on the recording site and hands the link of the pressed one to the
 * caller. One state value carries the whole request: undefined while it runs, then an array, or an
 * object with a problem. The request is made when the list is mounted, and a failure is both shown
 * here and told to the caller, who can check the connection again. Which row is pressed follows
 * from the caller's link.
 */
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import type { RecordedProject } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { useEffect, useEffectEvent, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { Problem } from '../Told.tsx';
import { factsOf } from './handoffWords.ts';

interface RecordedProjectsProps {
  /** That of the picked one. */
  link: string;
  /**
   * Rows without a link are disabled, so this is called with a project's own link.
   */
  onPick: (link: string) => void;
  /** The sign-in may have ended. */
  onFailed: () => void;
}

/** What the person has on the site on which they record. */
export function RecordedProjects({ link, onFailed, onPick }: RecordedProjectsProps) {
  const [projects, setProjects] = useState<RecordedProject[] | { problem: string }>();
  // Calls the newest onFailed without making it a dependency. A parent that passes a new function
  // at every render would otherwise set off a new request each time.
  const failed = useEffectEvent(onFailed);
  useEffect(() => {
    let isHere = true;
    desktop.zozirirud.projects().then(
      (all) => isHere && setProjects(all),
      (failure: unknown) => {
        // An answer after the list is gone must neither set state nor call the parent.
        if (!isHere) return;
        setProjects({ problem: failureSentence(failure) });
        failed();
      },
    );
    // `void` makes the cleanup return nothing instead of the assigned false.
    return () => void (isHere = false);
  }, []);

  // Must stand before the `in` test, which throws on undefined.
  if (!projects)
    return (
      <p role="status" className="flex items-center gap-2 text-ink-2">
        <SmallSpinner /> Looking up your projects
      </p>
    );
  if ('problem' in projects) return <Problem>{projects.problem}</Problem>;
  if (projects.length === 0) return <p className="text-ink-2">You have no projects on Zozirirud yet.</p>;
  return (
    <ul aria-label="Zozirirud projects" className="-mx-1.5 max-h-[216px] overflow-y-auto">
      {projects.map((project) => (
        <li key={project.id}>
          <button
            type="button"
            aria-pressed={project.link !== null && project.link === link}
            disabled={project.link === null}
            onClick={() => onPick(project.link ?? '')}
            className="flex w-full items-center gap-2.5 rounded-control px-1.5 py-1.5 text-left transition-colors hover:bg-hover aria-pressed:bg-chosen"
          >
            <span
              aria-hidden
              style={{ backgroundColor: colourOf(project.id) }}
              className="grid size-7 flex-none place-items-center rounded-clip font-strong text-white"
            >
              {Array.from(project.title)[0]?.toUpperCase() ?? '?'}
            </span>
            <span className="min-w-0">
              <span className="block truncate">{project.title || 'Without a title'}</span>
              <span className="block truncate text-micro text-ink-3 empty:hidden">{factsOf(project)}</span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}

/** The same for each project at every look; white letters can be read on all of them. */
function colourOf(id: string): string {
  // The id "a" gives (7 × 31 + 97) % 10007 = 314 and hue 335; "b" gives 315 and hue 112.5. The
  // remainder at each step keeps the sum small for ids of any length.
  const sum = Array.from(id).reduce((all, sign) => (all * 31 + sign.codePointAt(0)!) % 10_007, 7);
  return `oklch(0.5 0.1 ${(sum * 137.5) % 360})`; // neighbours lie far apart
}
