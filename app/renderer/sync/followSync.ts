import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useAccount } from '../account/accountStore.ts';
import { onOtherAccount, sameAccount } from '../account/sameAccount.ts';
import { currentProject, onProjectSwitch } from '../frame/project/projectSession.ts';
import { findCombineEnd, noteCombineJobs } from './combine/combineEnd.ts';
import { forgetNewestCopy } from './newestCopy.ts';
import { changeSync, syncOf } from './syncStore.ts';

/** Milliseconds without another change, after which the project is compared with what the cloud has. */
const EDITS_SETTLE = 2_000;

/** Keeps what this page knows of sync true. Without the maker's services there is none. */
export function followSync(): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const look = (after: number, isNew: boolean) => {
    clearTimeout(waiting);
    const project = currentProject()?.path;
    if (project && useAccount.getState().account) waiting = setTimeout(() => void read(project, isNew), after);
  };
  const stops = [
    desktop.sync.onStatus(({ projectPath, status }) => changeSync(projectPath, { status })),
    // The film is on the screen first.
    onProjectSwitch(() => look(500, true)),
    onOtherAccount(() => {
      forgetNewestCopy();
      look(0, true);
    }),
    useAccount.subscribe(({ account }, { account: before }) => {
      if (account?.state !== before?.state) look(0, true);
    }),
    desktop.watcher.onChange(({ projectPath }) => {
      if (projectPath === currentProject()?.path && isAtRest(projectPath)) look(EDITS_SETTLE, false);
    }),
    desktop.agent.onJobEvent(({ job }) => noteCombineJobs(job.projectPath, [job])),
  ];
  return () => {
    clearTimeout(waiting);
    for (const stop of stops) stop();
  };
}

/** `isNew`: whether somebody has sent something is looked up, too. */
async function read(project: Folder, isNew: boolean) {
  const isSame = sameAccount();
  const keep = (status: SyncStatus) => isSame() && changeSync(project, { status });
  try {
    if (isNew) await findCombineEnd(project);
    keep(await desktop.sync.status(project));
    if (isNew && isSame() && isAtRest(project)) keep(await desktop.sync.check(project));
  } catch (failure) {
    console.warn('[sync] not read:', failure);
  }
}

/** The project syncs, and nothing is under way that tells of itself. */
const isAtRest = (project: Folder) =>
  ['up-to-date', 'changes-to-send', 'update-available', 'both-changed', 'offline'].includes(
    syncOf(project).status?.at ?? '',
  );
