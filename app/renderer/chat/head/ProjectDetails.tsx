import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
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
import { HeadChip } from './HeadChip.tsx';

type Project = Pick<RecentProject, 'name' | 'path' | 'shown'>;

/** The folder that the agent works in. */
export function ProjectDetails({ project }: { project: Project }) {
  const [open, setOpen] = useState(false);
  const { name, path } = project;
  function reveal() {
    setOpen(false);
    desktop.projects.reveal(path).catch((failure: unknown) => {
      noticeChannel('chat').showNotice(failureSentence(failure, 'Could not show that folder'), 'error');
    });
  }
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="start"
      aria-label="Project details"
      className="w-80"
      trigger={
        <HeadChip
          data-agent-details
          aria-label={`Project details: ${name}`}
          title="Project details"
          className="in-data-[folded~=details]:px-0.5"
        >
          <Icon name="folder" size={15} className="in-data-[folded~=details]:hidden" />
          <span className="max-w-36 truncate in-data-[folded~=project]:hidden">{path.split(/[\\/]/).at(-1)}</span>
          <Icon name="chevronDown" size={12} className="hidden in-data-[folded~=details]:block" />
        </HeadChip>
      }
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
const lateMs = 400;

const placeWords: Record<ProjectFacts['place'], string> = {
  local: `On this ${systemWords.computer}`,
  external: 'On an external drive',
  network: 'On a network drive',
  cloud: 'In a cloud folder',
  icloud: 'In iCloud Drive',
};

function Facts({ project: { path, shown = path } }: { project: Project }) {
  const [facts, setFacts] = useState<ProjectFacts | 'quiet' | 'late' | 'failed'>(known.get(path) ?? 'quiet');
  useEffect(() => {
    const unless = (none: 'late' | 'failed') => setFacts(known.get(path) ?? none);
    const timer = setTimeout(unless, lateMs, 'late');
    void desktop.projects
      .facts(path)
      .then((read) => known.set(path, read), console.warn)
      .then(() => {
        clearTimeout(timer);
        unless('failed');
      });
    return () => clearTimeout(timer);
  }, [path]);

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
