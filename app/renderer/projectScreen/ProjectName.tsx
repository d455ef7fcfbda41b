import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useRef, useState } from 'react';
import { ProjectNameBox } from '../frame/project/ProjectNameBox.tsx';

/** The film's name in the header; a press changes it there. */
export function ProjectName({ project }: { project: RecentProject }) {
  const [typing, setTyping] = useState(false);
  const [nameBefore, setNameBefore] = useState(project.name);
  const [isCut, setCut] = useState(false);
  // Only those who came by the keyboard go on from here: after a press of the pointer, Space should play the film.
  const [cameByKey, setCameByKey] = useState(false);
  const [takesFocus, setTakesFocus] = useState(false);
  const box = useRef<HTMLSpanElement>(null);

  function leave(byKey: boolean) {
    const { activeElement } = document;
    // While the name was saved, the person may have gone on elsewhere.
    const isFree = activeElement === document.body || box.current!.contains(activeElement);
    setTakesFocus(byKey && cameByKey && isFree);
    setTyping(false);
  }

  if (typing) {
    return (
      <span ref={box} className="error-below flex w-64 pl-1.5">
        <ProjectNameBox label="Project name" project={project} onDone={(_path, byKey) => leave(byKey)} />
      </span>
    );
  }
  return (
    <Tooltip side="bottom" lines={3} label={isCut ? `Rename project: ${project.name}` : 'Rename project'}>
      <button
        type="button"
        aria-label={`Rename project: ${project.name}`}
        autoFocus={takesFocus}
        onPointerEnter={measure}
        onFocus={measure}
        onClick={({ detail }) => {
          setCameByKey(detail === 0);
          setTakesFocus(false);
          setNameBefore(project.name);
          setTyping(true);
        }}
        className={`flex h-control min-w-0 items-center gap-1.5 rounded-control px-2 transition-colors hover:bg-hover active:bg-press ${project.name === nameBefore ? '' : 'duration-(--time-panel) starting:bg-press'}`}
      >
        <h1 className="cut-wide truncate font-title">{project.name}</h1>
        <Icon name="edit" size={13} className="flex-none text-ink-3" />
      </button>
    </Tooltip>
  );

  function measure({ currentTarget }: { currentTarget: HTMLElement }) {
    const { clientWidth, scrollWidth } = currentTarget.firstElementChild!;
    setCut(scrollWidth > clientWidth);
  }
}
