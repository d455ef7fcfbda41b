import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { create } from 'zustand';
import { failureSentence } from '../reports.ts';
import { onProjectSwitch } from './projectSession.ts';

export type RecentProjects =
  | { at: 'loading'; projects: RecentProject[] }
  | { at: 'ready'; projects: RecentProject[] }
  | { at: 'failed'; projects: RecentProject[]; message: string };

declare global {
  /** The list, if the document has asked for it before its code was there. */
  var firstProjects: Promise<RecentProject[]> | undefined;
}

const useRecents = create<RecentProjects>(() => ({ at: 'loading', projects: [] }));
let reading: Promise<void> | undefined;
let next: Promise<void> | undefined;

/** The person's projects, newest first, as the main process lists them. */
export function useRecentProjects(): RecentProjects {
  return useRecents();
}

export function recentProjects(): RecentProject[] {
  return useRecents.getState().projects;
}

/** Done when the list has been read as it stands now; calls during a reading share the next one. */
export function refreshProjects(): Promise<void> {
  if (!reading) return (reading = read().finally(() => (reading = undefined)));
  return (next ??= reading.then(() => {
    next = undefined;
    return refreshProjects();
  }));
}

/** Many projects may change one after another, as while their pictures are made. Milliseconds. */
const restMs = 250;

export function startRecentProjects(): () => void {
  let rest: ReturnType<typeof setTimeout> | undefined;
  let isStale = false;
  const waitThenHear = () =>
    (rest = setTimeout(() => {
      rest = undefined;
      if (isStale) hear();
    }, restMs));
  function hear() {
    isStale = rest !== undefined;
    if (isStale) return;
    void refreshProjects();
    waitThenHear();
  }
  if (useRecents.getState().at === 'ready') {
    // What has changed before anybody listened is asked for when the list is on the screen.
    isStale = true;
    waitThenHear();
  } else hear();
  const stop = desktop.projects.onChanged(hear);
  // Whoever comes from a film finds it first: opening it has changed the order, and had better things to do than to say so.
  const leave = onProjectSwitch(({ to }) => to === null && hear());
  return () => {
    stop();
    leave();
    clearTimeout(rest);
  };
}

/** Settles when the list, or that it cannot be read, has been shown. */
export function recentsShown(): Promise<void> {
  const read = new Promise<void>((settle) => {
    const look = () => useRecents.getState().at !== 'loading' && (stop(), settle());
    const stop = useRecents.subscribe(look);
    look();
  });
  // The first frame draws it, and a message comes after what the frame has to do.
  return read.then(() => new Promise((shown) => requestAnimationFrame(() => setTimeout(shown))));
}

async function read() {
  try {
    const asked = globalThis.firstProjects ?? desktop.projects.list();
    globalThis.firstProjects = undefined;
    const projects = await asked;
    useRecents.setState((before) => {
      const next = withKnown(projects, before.projects);
      return before.at === 'ready' && next === before.projects ? before : { at: 'ready', projects: next };
    }, true);
  } catch (failure) {
    useRecents.setState({ at: 'failed', message: failureSentence(failure) });
  }
}

/** Records that are as they were stay the same ones, and so does a list of them: what shows them is not drawn anew. */
function withKnown(projects: RecentProject[], before: RecentProject[]): RecentProject[] {
  const known = new Map(before.map((project) => [project.path, project]));
  const kept = projects.map((project) => {
    const last = known.get(project.path);
    return last && JSON.stringify(last) === JSON.stringify(project) ? last : project;
  });
  return kept.length === before.length && kept.every((project, at) => project === before[at]) ? before : kept;
}
