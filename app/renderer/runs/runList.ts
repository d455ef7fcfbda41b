import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { openRecent } from '../frame/project/openRecent.ts';

type Runs = ReadonlyMap<string, AgentJob>;

interface RunList {
  /** The project on the screen; runs of others are asked for when they are opened. */
  project: Folder | null;
  load: 'loading' | 'ready' | 'error';
  /** By `runKey`. */
  runs: Runs;
}

/** What the chat shows. A card reads its own run alone, so that an agent's words redraw one card. */
export const useRuns = create<RunList>(() => ({ project: null, load: 'loading', runs: new Map() }));

/** A request keeps its card when its job takes the place of the page's own record. */
export const runKey = ({ id, clientId }: AgentJob): string => clientId ?? id;

/** The page's copies are kept true by events, so they win over a list that was asked for earlier. */
export function mergeRuns(known: Runs, reported: readonly AgentJob[]): Runs {
  const merged = new Map(known);
  for (const job of reported) {
    const key = runKey(job);
    const own = merged.get(key);
    const isPending = own !== undefined && own.id !== job.id;
    if (job.dismissed) continue;
    if (!own || isPending) merged.set(key, job);
    else if (own.projectPath !== job.projectPath) merged.set(key, { ...own, projectPath: job.projectPath });
  }
  return merged;
}

/** The request as it shows before the main process has answered. */
export function addPendingRun(job: AgentJob): void {
  turnTo(job.projectPath);
  keep(job);
}

/** For a request that was refused: its words are back with the person. */
export function dropPendingRun(clientId: string): void {
  const { runs } = useRuns.getState();
  // The job may have come before the refusal; it then tells its own end.
  if (runs.get(clientId)?.id === clientId) drop(clientId);
}

let asked: { project: Folder; jobs: Promise<AgentJob[]> } | undefined;

/** The runs of a project, its old ones too: a long answer, so all who ask at the same time share one. */
export function askRuns(project: Folder): Promise<AgentJob[]> {
  if (asked?.project === project) return asked.jobs;
  const jobs = desktop.agent.jobs(project);
  const mine = { project, jobs };
  asked = mine;
  const forget = () => {
    if (asked === mine) asked = undefined;
  };
  jobs.then(forget, forget);
  return jobs;
}

/** Shows the runs of a project and keeps them true, until the answered stop. `onNone`: nothing was ever asked there. */
export function followRuns(project: Folder, onNone?: (project: Folder) => void): () => void {
  turnTo(project);
  let over = false;
  const isCurrent = () => !over && useRuns.getState().project === project;
  // What is known from an earlier visit shows at once, and gives way to the answer: nobody listened in between.
  const stale = new Set([...useRuns.getState().runs.values()].filter(({ clientId, id }) => id !== clientId));
  const fresh = (runs: Runs) => new Map([...runs].filter(([, job]) => !stale.has(job)));
  // Listens before it asks: what ends in between is not missed.
  const stop = desktop.agent.onJobEvent(({ job }) => {
    if (job.projectPath !== useRuns.getState().project) {
      // Its agent has opened another project and works on there: whoever watches it goes along.
      if (!isAtWork(job) || !useRuns.getState().runs.has(runKey(job))) return;
      drop(runKey(job));
      return void openRecent(
        { path: job.projectPath },
        { onError: (why) => noticeChannel('agent').showNotice(why, 'error') },
      );
    }
    if (job.dismissed) drop(runKey(job));
    else keep(job);
  });
  askRuns(project).then(
    (jobs) => {
      if (!isCurrent()) return;
      useRuns.setState(({ runs }) => ({ runs: mergeRuns(fresh(runs), jobs), load: 'ready' }));
      if (useRuns.getState().runs.size === 0) onNone?.(project);
    },
    (failure: unknown) => {
      console.warn('[presence jobs]', failure);
      if (isCurrent()) useRuns.setState({ load: 'error' });
    },
  );
  return () => {
    over = true;
    stop();
  };
}

/** The project's folder has another path now. */
export function moveRuns(from: Folder, to: Folder): void {
  const { project, runs } = useRuns.getState();
  if (project !== from) return;
  const moved = [...runs].map(([key, job]) => [key, { ...job, projectPath: to }] as const);
  useRuns.setState({ project: to, runs: new Map(moved) });
}

function turnTo(project: Folder) {
  if (useRuns.getState().project !== project) useRuns.setState({ project, load: 'loading', runs: new Map() });
}

function keep(job: AgentJob) {
  useRuns.setState(({ runs }) => ({ runs: new Map(runs).set(runKey(job), job) }));
}

function drop(key: string) {
  useRuns.setState(({ runs }) => {
    const left = new Map(runs);
    left.delete(key);
    return { runs: left };
  });
}
