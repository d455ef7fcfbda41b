import { Button } from '@vantora/kit/controls/Button.tsx';
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type KeyboardEvent } from 'react';
import { renameFrom } from '../frame/project/renames.ts';
import { failureSentence } from '../frame/reports.ts';
import { useAppParts } from '../frame/screens/AppPartsContext.ts';
import { VantoraMark } from '../frame/VantoraMark.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import { projectParts } from './projectParts.tsx';

export function ProjectHeader({ project, onBack }: { project: RecentProject; onBack: () => void }) {
  return (
    <header className="drag-region grid h-11 flex-none grid-cols-[1fr_auto_1fr] items-center px-2.5 text-read">
      <div className="no-drag clear-of-buttons-left flex min-w-0 items-center gap-0.5 pr-4">
        <Button icon={<Icon name="chevronLeft" size={15} />} onClick={onBack} className="text-read text-ink-2">
          Home
        </Button>
        <span className="text-ink-3">/</span>
        <FilmName project={project} />
      </div>
      <VantoraMark />
      <div className="no-drag clear-of-buttons-right flex min-w-0 items-center justify-end gap-1">
        {Object.entries(projectParts.header).map(([name, Part]) => (
          <Part key={name} project={project} />
        ))}
      </div>
    </header>
  );
}

function FilmName({ project }: { project: RecentProject }) {
  const { edits } = useFilm();
  const { pathKeyed } = useAppParts();
  const [typing, setTyping] = useState(false);
  // Only those who came by the keyboard go on from here: after a press of the pointer, Space should play the film.
  const [cameByKey, setCameByKey] = useState(false);
  const [takesFocus, setTakesFocus] = useState(false);

  function leaveByKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The same Enter must not press the button that gets the focus.
    event.preventDefault();
    setTakesFocus(cameByKey);
    setTyping(false);
  }

  async function rename(name: string) {
    if (!name.trim()) return;
    try {
      await renameFrom(project.path, () => desktop.projects.rename(project.path, name.trim()), pathKeyed);
    } catch (failure) {
      edits.onNotice(failureSentence(failure), 'error');
    }
  }

  if (typing) {
    return (
      <span onBlur={() => setTyping(false)} onKeyDown={leaveByKey} className="pl-1.5">
        <CommitInput
          autoFocus
          aria-label="Name of the film"
          value={project.name}
          onFocus={(event) => event.currentTarget.select()}
          onCommit={(name) => void rename(name)}
          className="w-64"
        />
      </span>
    );
  }
  return (
    <button
      type="button"
      title="Rename"
      autoFocus={takesFocus}
      onClick={({ detail }) => {
        setCameByKey(detail === 0);
        setTakesFocus(false);
        setTyping(true);
      }}
      className="flex h-control min-w-0 items-center gap-1.5 rounded-control px-2 transition-colors hover:bg-hover active:bg-press"
    >
      <h1 className="cut-wide truncate font-title">{project.name}</h1>
      <Icon name="edit" size={13} className="flex-none text-ink-3" />
    </button>
  );
}
