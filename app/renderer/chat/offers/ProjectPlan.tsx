/*
 * Offers several films to be started together as projects, and later lists how the run of each is
 * getting on. The card keeps the person's choice in its own state and hands the ticked names to
 * the desktop bridge with the job's id and project path. The record works from the plan's started
 * entries: it asks for news of their runs, reads their states and pairs the two by position. Each
 * line can then stop a live run or open its project.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import type { AgentJob, JobPlan } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { JobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useState } from 'react';
import { nameOf } from '../../composer/connect/connectAgent.ts';
import { openRecent } from '../../frame/project/openRecent.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { countOf } from '../model/fileEditWords.ts';
import { learnOfRuns, useJobStates } from '../../runs/projectRuns.ts';
import { usePress } from '../usePress.ts';

/** Several films that the agent would make, each as a project of its own. */
export function ProjectPlanCard({ job: { engine, id, projectPath }, plan }: { job: AgentJob; plan: JobPlan }) {
  // Keeping what was unticked, not what was ticked, makes everything start out ticked with no
  // setup. Names serve as identity here and as React keys, so they need to differ within a plan.
  const [unticked, setUnticked] = useState<readonly string[]>([]);
  const { busy, press } = usePress();
  // Follows the plan's order, whatever order the boxes were pressed in. With A, B and C and B
  // unticked this is A and C: the count reads 2 of 3, and those two names are what gets started.
  const ticked = plan.projects.map(({ name }) => name).filter((name) => !unticked.includes(name));
  const opening = `${countOf(ticked.length, 'new project')}${plan.copy ? ', each from a copy of this one' : ''}.`;
  return (
    <DockCard aria-label={plan.title} data-project-plan="proposed">
      <header className="flex items-baseline gap-2">
        <h3 className="min-w-0 flex-1 font-strong">{plan.title}</h3>
        <span data-plan-count>
          <Count>
            {ticked.length} of {plan.projects.length}
          </Count>
        </span>
      </header>
      <p className="-mt-1.5 text-tool text-ink-2">
        {opening} All at once; uses {nameOf(engine)}, like this chat.
      </p>
      {plan.projects.map(({ brief, name }) => (
        <label
          key={name}
          data-plan-project
          className={`flex gap-2 *:first:mt-0.5 ${ticked.includes(name) ? '' : 'text-ink-3'}`}
        >
          <Checkbox
            checked={ticked.includes(name)}
            disabled={busy}
            onChange={(on) => setUnticked(on ? unticked.filter((one) => one !== name) : [...unticked, name])}
          />
          <span className="min-w-0">
            <span className="block truncate font-strong">{name}</span>
            <span title={brief} className={`line-clamp-2 text-tool ${ticked.includes(name) ? 'text-ink-2' : ''}`}>
              {brief}
            </span>
          </span>
        </label>
      ))}
      <Button
        kind="solid"
        size="tool"
        className="self-end"
        data-plan-start
        busy={busy}
        disabled={ticked.length === 0}
        onClick={() => press(() => desktop.agent.startPlan(id, projectPath, ticked))}
      >
        Start {countOf(ticked.length, 'project')}
      </Button>
    </DockCard>
  );
}

/**
 * Typed as a full Record, so a new JobState does not compile until it has a word here.
 */
const stateWords: Record<JobState, string> = {
  waiting: 'queued',
  queued: 'queued',
  working: 'working',
  asking: 'asks you',
  done: 'done',
  failed: 'failed',
  stopped: 'stopped',
};

/** What became of a plan. */
export function ProjectPlanRecord({ plan: { projects, started, title } }: { plan: JobPlan }) {
  // Hooks must run on every render, so this one stands before the early return and takes an empty
  // list while nothing was started. The result is read by position below, in step with `started`.
  const states = useJobStates(started?.map(({ jobId }) => jobId) ?? []);
  // `void` drops whatever learnOfRuns returns, since React would take a returned value for a
  // cleanup.
  useEffect(() => void learnOfRuns(started ?? []), [started]);
  if (!started) {
    return (
      <p data-project-plan="record" className="text-tool text-ink-3">
        Plan: {title}, {countOf(projects.length, 'project')}, not started.
      </p>
    );
  }
  // States that are not known yet are undefined and do not count as done. While none is known the
  // header gives just the number of projects, so it does not claim 0 of 3 done too early; once one
  // is known it reads, say, 1 of 3 done.
  const done = states.filter((state) => state === 'done').length;
  return (
    <section aria-label={title} data-project-plan="started">
      <header className="flex items-baseline gap-2">
        <h3 className="min-w-0 flex-1 font-strong">{title}</h3>
        <Count>{states.some(Boolean) ? `${done} of ${started.length} done` : countOf(started.length, 'project')}</Count>
      </header>
      {started.map((line, place) => (
        <PlanLine key={line.jobId} {...line} state={states[place]} />
      ))}
    </section>
  );
}

/**
 * One started project with its run's state. Stopping goes by the job's id and opening by the
 * project's path, so a project can be opened whatever became of its run.
 */
function PlanLine({
  jobId,
  name,
  projectPath,
  state,
}: NonNullable<JobPlan['started']>[number] & { state: JobState | undefined }) {
  // Set when opening the project fails. It then replaces the state's word and takes the Open
  // button away, and it lasts until the line is mounted again.
  const [gone, setGone] = useState(false);
  const { press } = usePress();
  // Stays undefined while the state is unknown; the line is then marked `unknown` and shows no
  // word.
  const word = state && stateWords[state];
  const isLive = state === 'queued' || state === 'working' || state === 'asking';
  return (
    <div data-plan-line={gone ? 'gone' : (word ?? 'unknown')} className="-mr-2 flex min-h-row items-center py-0.5">
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span
          className={`block text-micro ${state === 'failed' ? 'text-failed' : isLive ? 'text-accent-ink' : 'text-ink-3'}`}
        >
          {gone ? 'moved or renamed' : word}
        </span>
      </span>
      {isLive && (
        <Button
          size="tool"
          className="text-ink-2"
          aria-label={`Stop ${name}`}
          onClick={() => press(() => desktop.agent.cancel(jobId))}
        >
          Stop
        </Button>
      )}
      {!gone && (
        <Button
          size="tool"
          className="text-ink-2"
          aria-label={`Open ${name}`}
          onClick={() => press(() => openRecent({ path: projectPath }, { onError: () => setGone(true) }))}
        >
          Open
        </Button>
      )}
    </div>
  );
}
