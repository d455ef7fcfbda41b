/*
 * Keeps one store per project with its running, waiting, failed and finished exports, fed by the
 * main process. The first use of a project creates its store, starts the shared listeners and asks
 * for the current state. After that, news of the line replaces what is held, and the end of an
 * export adds a failure or has the finished films read again.
 */
import type {
  DiskRefusal,
  FailedExport,
  FinishedExport,
  LastExport,
} from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { ProjectRenders, RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { noteError } from '../frame/reports.ts';
import { lineTimes, type LineTimes } from './timeLeft.ts';

/** What a page knows of one project's exports. They live in the main process: a reload only asks again. */
export interface ProjectExports {
  /** The running one first, then those that wait. */
  line: RenderEntry[];
  others: number;
  /**
   * Worked out anew whenever the line is heard; the seconds shown last feed into the next ones.
   */
  times: LineTimes;
  failed: FailedExport[];
  /** Newest first; null until they have been read. */
  finished: FinishedExport[] | null;
  /**
   * Also null when it could not be read, which does not make the films unreadable.
   */
  last: LastExport | null;
  /**
   * The newest read failed; films from an earlier read stay in `finished`.
   */
  unreadable: boolean;
}

const idle: Pick<ProjectExports, 'line' | 'others' | 'times'> = {
  line: [],
  others: 0,
  times: { leftSeconds: null, startsInSeconds: {} },
};

const stores = new Map<Folder, StoreApi<ProjectExports>>();
/** The newest question about each project's films: an older one's answer is dropped. */
const newestRead = new Map<Folder, object>();
let isListening = false;

function exportsOf(project: Folder): StoreApi<ProjectExports> {
  const known = stores.get(project);
  if (known) return known;
  const store = createStore<ProjectExports>(() => ({
    ...idle,
    failed: [],
    finished: null,
    last: null,
    unreadable: false,
  }));
  // Has to come before the calls below: `hearLine` finds the store in this map, and `readFinished`
  // comes back through `exportsOf`, which would otherwise create store after store.
  stores.set(project, store);
  listen();
  desktop.renders.current(project).then(
    ({ failed, ...line }) => {
      hearLine(line);
      store.setState({ failed });
    },
    (failure: unknown) => noteError(failure, 'exports'),
  );
  void readFinished(project);
  return store;
}

export function useProjectExports(project: Folder): ProjectExports {
  return useStore(exportsOf(project));
}

/** What lies in the export folder may change at any time, so this is asked again whenever the panel opens. */
export async function readFinished(project: Folder): Promise<void> {
  const store = exportsOf(project);
  // An empty object equals only itself, so it marks this read. If a second read starts before the
  // first has answered, the first finds another mark and changes nothing.
  const read = {};
  newestRead.set(project, read);
  try {
    const [finished, last] = await Promise.all([
      desktop.render.finishedExports(project),
      // The films can be shown without it.
      desktop.render.lastExport(project).catch((failure: unknown) => {
        noteError(failure, 'lastExport');
        return null;
      }),
    ]);
    if (newestRead.get(project) === read) store.setState({ finished, last, unreadable: false });
  } catch (failure) {
    noteError(failure, 'finishedExports');
    if (newestRead.get(project) === read) store.setState({ unreadable: true });
  }
}

/**
 * Going back through Number drops a trailing zero: 3.04 reads as 3, and 2.46 as 2.5.
 */
export const loweredWords = (decibels: number) => `lowered by ${Number(decibels.toFixed(1))} dB to the usual loudness`;

/**
 * The id is looked for in both lists, and the entry goes before the main process has answered. A
 * failure of that call reaches the caller.
 */
export async function dismissExport(project: Folder, id: string): Promise<void> {
  exportsOf(project).setState(({ failed, finished }) => ({
    failed: failed.filter(({ jobId }) => jobId !== id),
    finished: finished?.filter((made) => made.id !== id) ?? null,
  }));
  await desktop.renders.dismiss(project, id);
}

/**
 * The error text changes with the refusal, so that the two keep telling the same amount.
 */
export function renewRefusal(project: Folder, id: string, refusal: DiskRefusal): void {
  exportsOf(project).setState(({ failed }) => ({
    failed: failed.map((one) => (one.jobId === id ? { ...one, refusal, error: refusal.message } : one)),
  }));
}

/**
 * Looks the store up without creating one, so news of a project that nobody has asked about is
 * dropped.
 */
function hearLine({ projectPath, line, others }: ProjectRenders) {
  stores.get(projectPath)?.setState((before) => {
    // The shown seconds carry over only while the same export stands first; a new one starts
    // without them, or its longer time could be held down.
    const isSame = before.line[0]?.jobId === line[0]?.jobId;
    return { line, others, times: lineTimes(line, isSame ? before.times.leftSeconds : null, Date.now()) };
  });
}

/**
 * The listeners serve all projects, so they are registered once, however many stores there are.
 */
function listen() {
  if (isListening) return;
  isListening = true;
  desktop.renders.onLine(hearLine);
  desktop.renders.onEnded(({ projectPath, complete, failed, audioLoweredDb, note }) => {
    const store = stores.get(projectPath);
    if (store && failed) store.setState((now) => ({ failed: [failed, ...now.failed] }));
    if (store && complete) void readFinished(projectPath);
    const remarks = [audioLoweredDb !== undefined && `Sound ${loweredWords(audioLoweredDb)}.`, note].filter(Boolean);
    if (store && remarks.length > 0) noticeChannel('share').showNotice(`Export ready · ${remarks.join(' ')}`);
  });
}
