import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { isActive, jobState, type JobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { create } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { currentProject, onProjectSwitch } from '../frame/project/projectSession.ts';
import { runRollUp, type RollUp } from './runRollUp.ts';

interface ProjectRuns {
  jobs: ReadonlyMap<string, AgentJob>;
  seen: Record<Folder, Epoch>;
}

/** Runs of all projects since the page began, without their logs. */
const useProjectRuns = create<ProjectRuns>(() => ({
  jobs: new Map(),
  seen: {},
}));

/** For the list of projects: what goes on in one, or how it ended. */
export function useRollUp(project: RecentProject): RollUp | undefined {
  return useProjectRuns((runs) => rollUpOf(project, runs));
}

/** How many of the projects wait for the person. */
export function useWaitingProjects(projects: readonly RecentProject[]): number {
  return useProjectRuns((runs) => projects.filter((project) => rollUpOf(project, runs) === 'needs').length);
}

/** How many of the projects have something that the person has not looked at: an end, a failure, a question. */
export function useProjectsWithNews(projects: readonly RecentProject[]): number {
  return useProjectRuns((runs) => {
    const paths = new Set([...runs.jobs.values()].map(({ projectPath }) => projectPath));
    const own = projects.filter(({ path }) => paths.has(path));
    return own.filter((project) => ['needs', 'failed', 'done'].includes(rollUpOf(project, runs) ?? '')).length;
  });
}

/** The projects in which an agent is at work. */
export function useWorkingProjects(): readonly Folder[] {
  return useProjectRuns(useShallow(projectsAtWork));
}

export const workingProjects = (): readonly Folder[] => projectsAtWork(useProjectRuns.getState());

const projectsAtWork = ({ jobs }: ProjectRuns) => [
  ...new Set([...jobs.values()].filter(isActive).map(({ projectPath }) => projectPath)),
];

function rollUpOf({ path, snoozedUntil = 0 }: RecentProject, { jobs, seen }: ProjectRuns) {
  const own = [...jobs.values()].filter(({ projectPath }) => projectPath === path);
  if (own.length === 0) return undefined;
  const looked = { seen: seen[path] ?? 0, current: currentProject()?.path === path };
  return runRollUp(own, { ...looked, quiet: snoozedUntil > Date.now() });
}

/** When the usage limit that stopped the project's last run ends; nothing while a run goes on, or once it is over. */
export function useLimitReset({ path, snoozedUntil = 0 }: RecentProject): Epoch | undefined {
  return useProjectRuns(({ jobs }) => {
    const own = [...jobs.values()].filter(({ projectPath }) => projectPath === path);
    const last = own.toSorted((one, other) => other.startedAt - one.startedAt)[0];
    const { kind, resetsAt = 0 } = last?.failure ?? {};
    const now = Date.now();
    return kind === 'usage-limit' && resetsAt > now && snoozedUntil <= now && !own.some(isActive)
      ? resetsAt
      : undefined;
  });
}

/** How runs of whatever project stand; nothing for one of which this page has not heard. */
export function useJobStates(ids: readonly string[]): (JobState | undefined)[] {
  return useProjectRuns(useShallow(({ jobs }) => ids.map((id) => jobs.get(id)).map((job) => job && jobState(job))));
}

/** The first run of whatever project that asks what `matters`. */
export function useAskingRun(matters: (item: QuestionItem) => boolean): AgentJob | undefined {
  return useProjectRuns(({ jobs }) => [...jobs.values()].find(({ question }) => question?.items.some(matters)));
}

/** For runs of other projects that were begun before this page was. */
export async function learnOfRuns(runs: readonly { projectPath: Folder; jobId: string }[]): Promise<void> {
  for (const { jobId, projectPath } of runs) {
    if (useProjectRuns.getState().jobs.has(jobId)) continue;
    const job = (await desktop.agent.jobs(projectPath).catch(() => [])).find(({ id }) => id === jobId);
    if (!job) continue;
    // An event may have told of it meanwhile; and an old end is no news for the list of projects.
    useProjectRuns.setState(({ jobs }) => ({
      jobs: new Map([[jobId, { ...job, log: [], steps: [], endedAt: 0 }], ...jobs]),
    }));
  }
}

export function followProjectRuns(): () => void {
  const stops = [
    desktop.agent.onJobEvent(({ job }) => {
      const { jobs } = useProjectRuns.getState();
      const before = jobs.get(job.id);
      const changed = before?.status !== job.status || before.projectPath !== job.projectPath;
      // While it works, its words change many times a second; what the list shows of it does not.
      if (!changed && before.question?.id === job.question?.id && before.dismissed === job.dismissed) return;
      const next = new Map(jobs);
      if (job.dismissed) next.delete(job.id);
      else next.set(job.id, { ...job, log: [], steps: [] });
      useProjectRuns.setState({ jobs: next });
    }),
    onProjectSwitch(({ from, to }) => {
      const now = Date.now();
      const looked = [from, to].flatMap((project) => (project ? [[project.path, now] as const] : []));
      useProjectRuns.setState(({ seen }) => ({ seen: { ...seen, ...Object.fromEntries(looked) } }));
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
