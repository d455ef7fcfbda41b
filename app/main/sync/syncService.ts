/*
 * Gives the app one sync engine, made at the first request and shared from then on. An adapter
 * hands the engine what it needs from projects, studio and account, mostly as functions, so that
 * it sees the state of the moment. Making it also settles folders that have moved, and a change of
 * payer calls off what it is doing. Without an account there is no engine.
 */
import { isStranger } from '@vantora/projects/list/recents.ts';
import { isPosterStale } from '@vantora/projects/pictures/posterRecord.ts';
import { noteWorkspace } from '@vantora/projects/workspaces/workspacePlacement.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { withProjectLock } from '@vantora/studio-server/files/projectLock.ts';
import type { SyncHost } from '@vantora/sync/engine/syncHost.ts';
import type { createSyncEngine } from '@vantora/sync/engine/syncEngine.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Host } from '../host.ts';
import type { Account } from '../joints.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { followContinuation } from './followContinuation.ts';
import { watchFirstPictures } from './watchFirstPictures.ts';

function syncHost(host: Host, account: Account, noteInstalled: SyncHost['noteInstalled']): SyncHost {
  const { emit, joints, paths } = host;
  const { folder, isBusy, maker, placeForNew, posters, recents, workspaces } = projectsOf(host);
  const { histories, received, shown } = studioOf(host);
  const session = () => account.workspaces();
  return {
    access: account.readAccess,
    // Joins payer and workspace, so that a switch of either gives another value; without a payer
    // the result is falsy.
    who: () => account.payer() && `${account.payer()} ${session()?.workspaceId()}`,
    userId: account.userId,
    folder: join(paths.data, 'composition-sync'),
    // A function, because the folder's path is to be read at each call and not fixed when the
    // engine is made.
    projectsRoot: () => folder.path,
    workspaces: async () => (await session()?.spaces(true)) ?? null,
    // The one-element array lets find test and return the same session: it comes back only if its
    // folders are on, otherwise undefined.
    workspaceFolders: () => [session()].find((now) => now?.foldersOn()),
    madeIn: workspaces.workspaceOf,
    posterOf: async (project) => freshPoster(host, project),
    titleOf: async (project) => (await joints.ask('projects')?.nameOf(project)) ?? 'Untitled',
    isAgentAt: isBusy,
    ...{ placeForNew, recents },
    async becomeOwn(project, workspaceId) {
      if (workspaceId !== undefined) await noteWorkspace(project, workspaceId);
      // Takes copiedFrom out of the record and keeps the rest.
      await recents.changeRecord(project, ({ copiedFrom: _whose, ...own }) => own);
    },
    // The whole work runs as a single write of the history, so one undo takes back all its files.
    // The project lock is held within that write, only while the work runs.
    asOneStep: (project, paths, work) =>
      histories.writeAsPerson(
        project,
        'Get the newest version',
        () => withProjectLock(project, work),
        () => paths,
      ),
    noteReceived: received.record,
    // Undefined means that neither a list nor a stranger's record exists. A stranger's project
    // without a list gives an empty one with isStranger true.
    async receivedIn(project) {
      const [files, record] = await Promise.all([received.list(project), recents.find(project)]);
      const isSealed = record !== undefined && isStranger(record);
      return files === undefined && !isSealed
        ? undefined
        : { files: files === undefined ? [] : files, isStranger: isSealed };
    },
    noteInstalled,
    showFolder: shown.show,
    hideFolder: shown.hide,
    // A job that cannot be found counts as ended, so nothing waits for one that no longer exists.
    hasJobEnded(id) {
      const job = joints.ask('jobs')?.find(id);
      return !job || !isLive(job);
    },
    // The picture can be copied only once the duplicate exists, since its path is known from
    // there.
    async copyHere(project) {
      const copy = await maker.duplicate(project);
      await posters.copy(project, copy.path);
      return copy.path;
    },
    tell: (event) => emit('sync:statusChanged', event),
  };
}

const looksMs = 3000;
/**
 * Twenty looks have 19 pauses of 3 seconds between them, so the wait is about 57 seconds at most,
 * apart from the reading itself.
 */
const mostLooks = 20;

/** The film may have been changed a moment ago: its picture is made then, with those that nobody waits for. */
async function freshPoster(host: Host, project: Folder) {
  const { describe, posters, stills } = projectsOf(host);
  for (let looked = 1; ; looked++) {
    // Read anew at each look, so that file and editedAt come from the same state of the film.
    const film = await describe(project);
    const isFresh = !isPosterStale(film);
    // After the last look the poster is given as it is, even if it is still stale, so the caller
    // is not held up for good.
    if (isFresh || looked === mostLooks) return { file: stills.posterFile(film.id), editedAt: film.editedAt };
    // Asked for once; the later looks only see whether it is done.
    if (looked === 1) posters.refresh(project);
    // With ref false the pause does not keep the process alive when the app wants to end.
    await wait(looksMs, undefined, { ref: false });
  }
}

/** Its code is read when somebody first asks for it. */
export const syncOf = oncePerApp((host: Host) => {
  const account = host.joints.ask('account');
  const continuation = account && followContinuation(host, account);
  const watchFirst = account && watchFirstPictures(host);
  // Holds the promise from the first request on, so callers that come while the engine is being
  // made share it. The function opened reads it without starting anything.
  let made: Promise<ReturnType<typeof createSyncEngine>> | undefined;
  const noteInstalled: SyncHost['noteInstalled'] = async (project, attempt) => {
    watchFirst?.(project, attempt);
    await continuation?.noteInstalled(project, attempt);
  };
  async function make() {
    // Loaded here and not at the top, where only its type is imported, so that a start without
    // sync does not pay for it.
    const { createSyncEngine } = await import('@vantora/sync/engine/syncEngine.ts');
    const engine = createSyncEngine(syncHost(host, account!, noteInstalled));
    const moves = await projectsOf(host).notes.arrived;
    // Awaited before the engine is handed out, so that no caller meets records that still name the
    // old folders. If it fails, the failure is noted and the engine is given all the same.
    await engine.followMovedFolders(moves).catch((failure: unknown) => noteError(failure, 'syncMovedFolders'));
    return engine;
  }
  let before = account?.payer();
  host.joints.hear('account', () => {
    const now = account?.payer();
    // The account event may come without a new payer, and then work goes on. An engine that was
    // never made has nothing to call off and is not made for this.
    if (now !== before) void made?.then(({ callOff }) => callOff());
    before = now;
  });
  return {
    /** Nothing in a copy without the maker's services. */
    engine: async () => account && (made ??= make()),
    /** Only what is there already. */
    opened: async () => made,
  };
});
