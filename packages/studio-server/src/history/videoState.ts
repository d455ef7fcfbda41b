/*
 * Keeps a JSON record of how a project's history stands, in a folder inside the project.
 * mirrorHistory works out the history's part from the step log, the recorder and the content
 * store, then hands updateState a change that lays it over what is saved. updateState holds a lock
 * from the read to the end of the write, so that two changes do not start from the same old state.
 * isUnusedVideoStatePath reads the record without that lock and answers false wherever it is in
 * doubt.
 */
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { mkdirInside, readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { sideFolder } from '../files/projectFiles.ts';
import type { ContentStore } from './contentStore.ts';
import { takeOwnerLock } from './ownerLock.ts';
import type { Recorder } from './recorder.ts';
import { stateAt, type StepLog } from './steps.ts';

const stateFile = `${sideFolder}/video-state.json`;
const lockFolder = `${sideFolder}/video-state-lock`;
/**
 * Counts twice: it is handed to takeOwnerLock, and then limits the wait for the read and the
 * write.
 */
const waitMs = 5000;
const mostFiles = 2000;

interface Results {
  latest: unknown;
  revisions: Record<string, unknown>;
  unversioned: unknown[];
}

/** How a project stands, for other programs and for the lessons. Fields that are not the history's are kept. */
interface VideoState extends Record<string, unknown> {
  /**
   * A record with another version is read as an empty state, yet isUnusedVideoStatePath does not
   * call it unused.
   */
  version: 1;
  historyId: string | null;
  currentRevision: string | null;
  pendingChanges: boolean;
  files: Record<string, { hash: string; content: string | null }>;
  revisions: Record<string, unknown>;
  checks: Results;
  snapshots: Results;
}

/**
 * A new object at each call, so that checks and snapshots never share one.
 */
const noResults = (): Results => ({ latest: null, revisions: {}, unversioned: [] });
const emptyState = (): VideoState => ({
  version: 1,
  historyId: null,
  currentRevision: null,
  pendingChanges: false,
  files: {},
  revisions: {},
  checks: noResults(),
  snapshots: noResults(),
});

async function readState(project: Folder): Promise<VideoState> {
  // This read stands outside the try: a failure other than a missing file reaches the caller, and
  // the saved state is not replaced by an empty one.
  const bytes = await unlessMissing(readInside(project, stateFile));
  try {
    const state = JSON.parse(String(bytes)) as VideoState;
    return state.version === 1 ? state : emptyState();
  } catch {
    return emptyState(); // missing or damaged: all that the history has in it is written anew
  }
}

/** Every program that changes the state comes by here, one after another. */
async function updateState(project: Folder, change: (state: VideoState) => VideoState): Promise<void> {
  const lock = await mkdirInside(project, lockFolder).catch((cause: unknown) => {
    throw cause instanceof Refusal ? new Refusal('Video state lock must stay inside the project.', { cause }) : cause;
  });
  const release = await takeOwnerLock(lock, waitMs);
  // The release hangs on the work itself, not on the caller's wait. A save that comes late still
  // holds the lock until it has landed or failed.
  const saved = readState(project)
    .then((state) => writeJsonInside(project, stateFile, change(state)))
    .finally(release);
  const late = Symbol('late');
  if ((await Promise.race([saved, wait(waitMs, late, { ref: false })])) !== late) return;
  saved.catch(() => undefined);
  throw new Error(
    `The video state did not answer within ${waitMs} ms. The save may still land later, so save again only through updateState, which waits for it.`,
  );
}

/**
 * Results that are undefined count as not empty, since undefined is not null.
 */
const isEmpty = (results: Results | undefined) =>
  results?.latest === null && !Object.keys(results.revisions ?? {}).length && !results.unversioned?.length;

/** Whether one of these two records holds nothing that anybody would miss. */
export async function isUnusedVideoStatePath(project: Folder, path: string): Promise<boolean> {
  // A lock folder that is missing gives false too; only one that is there and empty is unused.
  if (path === lockFolder) return (await unlessMissing(readdir(join(project, path))))?.length === 0;
  if (path !== stateFile) return false;
  try {
    const state = JSON.parse((await readInside(project, path)).toString('utf8')) as VideoState;
    const { version, currentRevision, revisions, checks, snapshots, renders, pendingArtifactCleanup: left } = state;
    const isClean = left === undefined || (Array.isArray(left) && !left.length);
    // Where revisions is missing, Object.keys throws and the catch answers false, so an odd record
    // counts as used.
    const hasHistory = currentRevision !== null || Object.keys(revisions).length > 0;
    return version === 1 && !hasHistory && isEmpty(checks) && isEmpty(snapshots) && renders === undefined && isClean;
  } catch {
    return false;
  }
}

export interface MirrorParts {
  project: Folder;
  historyId: string;
  log: StepLog;
  recorder: Recorder;
  contents: ContentStore;
}

/** Writes the history into the project's state. */
export async function mirrorHistory({ project, historyId, log, recorder, contents }: MirrorParts): Promise<void> {
  const pathOf = (hash: string | null) => (hash === null ? null : (contents.pathOf(hash) ?? null));
  const revisionOf = ({ who, targets, label, startedAt, endedAt, undoes, restoredTo, files }: HistoryStep) => {
    // Targets in files that the step did not change are dropped; when none is left, the field is
    // left out.
    const own = targets?.filter(({ file }) => files.some(({ path }) => path === file));
    return {
      actor: who,
      ...(own?.length && { targets: own }),
      label,
      startedAt,
      endedAt,
      ...(undoes !== undefined && { undoes }),
      ...(restoredTo !== undefined && { restoredTo }),
      files: Object.fromEntries(
        files.map(({ path, before, after }) => [path, { before: pathOf(before), after: pathOf(after) }]),
      ),
    };
  };
  const last = log.steps.at(-1)?.id ?? null;
  const then = stateAt(log, last ?? 'start')!;
  const now = [...recorder.seen];
  // A film with very many files is told by those that anybody has changed; the others are as they were at the start.
  const touched = new Set(log.steps.flatMap(({ files }) => files.map(({ path }) => path)));
  // With 2000 files all are listed; with 2001 only those that appear in some step.
  const told = now.length > mostFiles ? now.filter(([path]) => touched.has(path)) : now;
  // All of this is worked out before the wait for the lock, so what is recorded during that wait
  // is not in it. The sizes are compared as well because a deleted file leaves no entry in now:
  // with a and b at the last step and only an unchanged a seen, no hash differs, but 2 is not 1.
  const own = {
    historyId,
    currentRevision: last,
    pendingChanges: then.size !== now.length || now.some(([path, { hash }]) => then.get(path) !== hash),
    files: Object.fromEntries(told.map(([path, { hash }]) => [path, { hash, content: pathOf(hash) }])),
    revisions: Object.fromEntries(log.steps.map((step) => [step.id, revisionOf(step)])),
  };
  // The order of the spreads matters: saved fields come first so that foreign ones survive, and
  // the history's own come last so that they win.
  await updateState(project, (state) => ({
    ...state,
    // What was found out about another history's revisions tells nothing about these.
    ...(state.historyId !== historyId && { checks: noResults(), snapshots: noResults() }),
    ...own,
  }));
}
