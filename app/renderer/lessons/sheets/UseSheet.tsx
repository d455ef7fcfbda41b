/*
 * Lets the person pick another of their projects and a part in its film, and hands both with the
 * lesson's shot to `addShot`. What is shown hangs on `session.added`: the picker while it is
 * empty, then the done card with a note on where the shot went. The picker does not switch by
 * itself after a success; the change comes with the session. A refusal comes back as a text and is
 * shown above the button.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { MomentRole } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { startProject } from '../../frame/project/newProject.ts';
import { openRecent } from '../../frame/project/openRecent.ts';
import { ProjectPicture } from '../../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useWorkingProjects } from '../../runs/projectRuns.ts';
import { DoneCard } from '../checks/DoneCard.tsx';
import { useHere } from '../useLesson.ts';
import { addShot, isFree, shotParts } from './addShot.ts';

/** Puts the shot that a lesson was about into another film of the person's. */
export function UseSheet() {
  const { lesson, session } = useHere();
  // The `!` rests on the steps: `lessonSteps` has 'use' only for a lesson with a `momentId`, and
  // `firstSheet` brings this sheet up at that step.
  if (!session.added) return <PickProject momentId={lesson.momentId!} />;
  return (
    <div className="grid gap-3">
      <DoneCard />
      <AddedNote {...session.added} />
    </div>
  );
}

function PickProject({ momentId }: { momentId: string }) {
  const { project } = useHere();
  // Undefined while the ideas library is not there or does not have this shot; the button below is
  // then blocked with a reason.
  const moment = neighbour('ideas')
    ?.moments()
    .find(({ id }) => id === momentId);
  const { at, projects } = useRecentProjects();
  const working = useWorkingProjects();
  const offered = projects.filter((one) => isFree(one, project, working));
  const [target, setTarget] = useState<Folder>();
  const [chosenPart, setPart] = useState<MomentRole>();
  // The person's choice goes first, then the moment's own role if it is one of `shotParts`, else
  // 'opening'. Being derived and not stored, the default still follows a moment that turns up
  // after the first render.
  const part = chosenPart ?? shotParts.find((one) => one === moment?.role) ?? 'opening';
  const [problem, setProblem] = useState<string>();
  const [isAdding, setAdding] = useState(false);
  async function add() {
    // Narrows `moment` and `target` for the call below, and makes a press during a running add do
    // nothing.
    if (!moment || !target || isAdding) return;
    setAdding(true);
    setProblem(undefined);
    const refused = await addShot({ project, target, moment, part });
    // No refusal means success. `isAdding` is left on, so the button stays busy until the session
    // holds the shot and the picker gives way.
    if (!refused) return;
    setProblem(refused);
    setAdding(false);
  }
  return (
    <div className="grid gap-2.5">
      <p>
        Put this shot to work in a project of your own. It waits in that project’s box with the words for its part. You
        press Send.
      </p>
      {at !== 'loading' && offered.length === 0 ? (
        <div className="grid justify-items-start gap-1.5">
          <p>No other project is free right now.</p>
          <Button kind="line" size="tool" onClick={() => void startProject(setProblem)}>
            Make a new project
          </Button>
        </div>
      ) : (
        <>
          <ProjectPick offered={offered} target={target} onPick={setTarget} />
          <p className="text-ink-3">Projects in which an agent works now are left out.</p>
        </>
      )}
      <div className="flex items-center justify-between">
        Use it as
        <Select
          bare
          label="Use it as"
          value={part}
          options={shotParts.map((value) => ({ value, label: value[0]!.toUpperCase() + value.slice(1) }))}
          onChange={setPart}
        />
      </div>
      {problem && (
        <p role="alert" className="text-failed">
          {problem}
        </p>
      )}
      <Button
        kind="go"
        blocked={moment ? (target ? null : 'Pick a project first') : 'The library with this shot is not there now'}
        busy={isAdding}
        onClick={() => void add()}
      >
        Add to project
      </Button>
    </div>
  );
}

interface ProjectPickProps {
  offered: readonly RecentProject[];
  target: Folder | undefined;
  onPick: (project: Folder) => void;
}

function ProjectPick({ offered, onPick, target }: ProjectPickProps) {
  // The fallback for `target` keeps the group controlled from the first render, before a project
  // is picked. The cast holds because each radio's value is the path of an offered project.
  return (
    <RadioGroup
      aria-label="Project"
      value={target ?? ''}
      onValueChange={(path) => onPick(path as Folder)}
      className="-mx-1.5 grid max-h-[174px] overflow-y-auto"
    >
      {offered.map((one) => (
        <Radio.Root
          key={one.path}
          value={one.path}
          className="flex h-[34px] items-center gap-2.5 rounded-[7px] px-2 pl-1.5 text-left text-read text-ink transition-colors hover:bg-hover data-checked:bg-chosen data-checked:font-strong"
        >
          <ProjectPicture project={one} />
          <span className="min-w-0 flex-1 truncate">{one.name}</span>
          <Radio.Indicator>
            <Icon name="check" size={15} />
          </Radio.Indicator>
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}

function AddedNote({ part, path }: { path: Folder; part: string }) {
  const [problem, setProblem] = useState<string>();
  const { projects } = useRecentProjects();
  // `added` is read here for its path and part only, so the name is looked up among the recent
  // projects. A project that is no longer listed leaves a note without a name and without the
  // button to open it.
  const other = projects.find((one) => one.path === path);
  return (
    <div className="grid justify-items-start gap-1.5">
      <p role="status">{other ? `Added to ${other.name} as the ${part}.` : `Added as the ${part}.`}</p>
      {other && (
        <Button kind="line" size="tool" onClick={() => void openRecent(other, { onError: setProblem })}>
          Open {other.name}
        </Button>
      )}
      {problem && (
        <p role="alert" className="text-failed">
          {problem}
        </p>
      )}
    </div>
  );
}
