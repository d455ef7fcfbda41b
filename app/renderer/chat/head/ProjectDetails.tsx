/*
 * Shows where a project's folder lies, how big it is and when it was edited and made, in a popover
 * hung from a control of the chat's head. The facts come from the desktop bridge and are kept in a
 * map by path for as long as the module lives. A later opening starts from the kept facts while a
 * new reading runs and replaces them. Until a first reading is in, the size row alone tells how it
 * stands.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { ProjectFacts } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { relativeTime } from '../../frame/relativeTime.ts';
import { failureSentence } from '../../frame/reports.ts';

type Project = Pick<RecentProject, 'name' | 'path' | 'shown'>;

interface ProjectDetailsProps {
  project: Project;
  open: boolean;
  /** The control that it hangs from, and that gets the focus back. */
  from: () => HTMLElement | null;
  onClose: () => void;
}

/** The folder that the agent works in. */
export function ProjectDetails({ from, onClose, open, project }: ProjectDetailsProps) {
  const { name, path } = project;
  // The popover closes before the folder is asked for, so a failure can't be told inside it and
  // goes to the chat's notices.
  function reveal() {
    onClose();
    desktop.projects.reveal(path).catch((failure: unknown) => {
      noticeChannel('chat').showNotice(failureSentence(failure, 'Could not show that folder'), 'error');
    });
  }
  return (
    <Popover
      open={open}
      onOpenChange={(next) => next || onClose()}
      anchor={from}
      finalFocus={from}
      align="start"
      aria-label="Project details"
      className="w-80"
    >
      <div data-agent-facts className="flex flex-col items-start gap-2.5">
        <h3 title={name} className="line-clamp-2 text-read font-strong">
          {name}
        </h3>
        <Facts project={project} />
        {'reveal' in desktop.projects && (
          <Button kind="line" size="tool" data-folder-reveal onClick={reveal}>
            {systemWords.show}
          </Button>
        )}
      </div>
    </Popover>
  );
}

/** Shown at once the next time, while they are counted anew. */
const known = new Map<Folder, ProjectFacts>();
/**
 * A reading that settles sooner than this never shows that it is counting, so a quick one does not
 * flicker.
 */
const lateMs = 400;

const placeWords: Record<ProjectFacts['place'], string> = {
  local: `On this ${systemWords.computer}`,
  external: 'On an external drive',
  network: 'On a network drive',
  cloud: 'In a cloud folder',
  icloud: 'In iCloud Drive',
};

function Facts({ project: { path, shown = path } }: { project: Project }) {
  // 'quiet' is the first state of a folder without kept facts: nothing is said yet, though the
  // reading has begun.
  const [facts, setFacts] = useState<ProjectFacts | 'quiet' | 'late' | 'failed'>(known.get(path) ?? 'quiet');
  useEffect(() => {
    // Kept facts win over both words: a slow or failed new reading leaves the old numbers
    // standing.
    const unless = (none: 'late' | 'failed') => setFacts(known.get(path) ?? none);
    const timer = setTimeout(unless, lateMs, 'late');
    // The rejection handler sits in the first `then`, so the second one runs after a failure too.
    // It then finds no new facts in `known` and falls back to the old ones, or to 'failed'.
    void desktop.projects
      .facts(path)
      .then((read) => known.set(path, read), console.warn)
      .then(() => {
        clearTimeout(timer);
        unless('failed');
      });
    return () => clearTimeout(timer);
  }, [path]);

  // The no-break space keeps the size row at its height while nothing is said. A time that is
  // missing makes its row drop out below. With `capped` set and 1200 files, the size starts with
  // "Over" and ends "in 1,200 files".
  const rows =
    typeof facts === 'string'
      ? { Size: { quiet: '\u00a0', late: 'Counting…', failed: 'Could not be read' }[facts] }
      : {
          Place: facts.cloud ? `In ${facts.cloud}` : placeWords[facts.place],
          Size: `${facts.capped ? 'Over ' : ''}${fileSize(facts.bytes)} in ${facts.files.toLocaleString('en')} files`,
          Edited: facts.editedAt && relativeTime(facts.editedAt),
          Made: facts.createdAt && relativeTime(facts.createdAt),
        };
  return (
    <dl data-folder-facts className="figures flex flex-col gap-1">
      {Object.entries({ Folder: shown, ...rows }).map(
        ([name, words]) =>
          words && (
            <div key={name} className="flex gap-3">
              <dt className="w-11 flex-none text-ink-3">{name}</dt>
              <dd className="wrap-anywhere select-text">{words}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
