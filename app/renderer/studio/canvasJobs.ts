import type { LastWords } from '@vantora/studio-contracts/notices.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../frame/project/renames.ts';

interface CanvasJob {
  id: string;
  /** Its number among those that run together. */
  n: number;
  project: Folder;
  message: string;
  onCancel?: () => void;
}

export interface CanvasMessage extends LastWords {
  id: string;
  project: Folder;
}

interface CanvasJobs {
  jobs: readonly CanvasJob[];
  messages: readonly CanvasMessage[];
}

/** Long work on things of the picture (a cut-out, a new background), and what it has left to say. */
export const useCanvasJobs = create<CanvasJobs>(() => ({ jobs: [], messages: [] }));

/** A line over the picture until it is ended. What it leaves to say waits there for whoever has gone to another project. */
export function beginCanvasJob(project: Folder, message: string, onCancel?: () => void) {
  const id = crypto.randomUUID();
  const own = ({ jobs }: CanvasJobs) => jobs.filter((job) => job.project === project);
  useCanvasJobs.setState((now) => {
    const n = Math.max(0, ...own(now).map((job) => job.n)) + 1;
    return { jobs: [...now.jobs, { id, n, project, message, ...(onCancel && { onCancel }) }] };
  });
  return {
    update: (next: string) =>
      useCanvasJobs.setState(({ jobs }) => ({
        jobs: jobs.map((job) => (job.id === id ? { ...job, message: next } : job)),
      })),
    end: (left?: LastWords) =>
      useCanvasJobs.setState(({ jobs, messages }) => {
        // The project may have another name by now.
        const now = jobs.find((job) => job.id === id)?.project;
        return {
          jobs: jobs.filter((job) => job.id !== id),
          messages: left && now !== undefined ? [...messages, { ...left, id, project: now }] : messages,
        };
      }),
  };
}

export const dismissCanvasMessage = (id: string): void =>
  useCanvasJobs.setState(({ messages }) => ({ messages: messages.filter((message) => message.id !== id) }));

/** While it holds, nothing of the picture has tools. */
export const isCanvasHeld = (project: Folder, { jobs, messages }: CanvasJobs): boolean =>
  jobs.some((job) => job.project === project) ||
  messages.some((message) => message.project === project && message.tone === 'error');

const ofOthers = <One extends { project: Folder }>(all: readonly One[], project: Folder) =>
  all.filter((one) => one.project !== project);

export const canvasJobsByPath: PathKeyed = {
  move(from, { path }) {
    const moved = <One extends { project: Folder }>(all: readonly One[]) =>
      all.map((one) => (one.project === from ? { ...one, project: path } : one));
    useCanvasJobs.setState(({ jobs, messages }) => ({ jobs: moved(jobs), messages: moved(messages) }));
  },
  free: (project) =>
    useCanvasJobs.setState(({ jobs, messages }) => ({
      jobs: ofOthers(jobs, project),
      messages: ofOthers(messages, project),
    })),
};
