/*
 * Connects the sync engine to the bridge and to the app's own events. The engine is costly to
 * load, so the background paths first look for records on disk or use only an engine that is
 * already there. Calls from the bridge ask for the engine outright and answer with a hidden
 * status, an empty value or a refusal when there is none.
 */
import type { syncBridge } from '@vantora/studio-contracts/bridge/areas/sync.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { SyncEngine } from '@vantora/sync/records.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { buildCloudHandlers } from './cloudHandlers.ts';
import { syncOf } from './syncService.ts';

/**
 * At most 100 entries; a longer list is rejected, not shortened.
 */
const ids = z.array(z.string()).max(100);
const seenVersions = z.object({ latest: z.string().nullable(), conflicts: ids });
const compareRequest = z.object({ session: z.string(), snapshotIds: ids, keep: z.boolean().optional() });
/**
 * Each field may be left out, but one that is given must hold: a summary of spaces alone is
 * trimmed to nothing and rejected.
 */
const sendOptions = z
  .object({
    summary: z.object({ text: z.string().trim().min(1).max(2000), source: z.literal('user') }),
    resolvesConflictSnapshotIds: ids,
    expectedLatestSnapshotId: z.string(),
  })
  .partial();

/** Projects that are kept in the cloud as well. Without an account none is, and nothing of it shows. */
export function installSync(host: Host): void {
  const { handlers, joints, paths, quit } = host;
  const { open } = projectsOf(host);
  const sync = syncOf(host);

  /** Where there is nothing to do the engine is not read. */
  const hasAny = async (records: 'bindings' | 'installs') =>
    Boolean((await unlessMissing(readdir(join(paths.data, 'composition-sync', records)), [])).length);

  // For calls that answer with a status. Without an engine it is 'hidden' and the path is not even
  // checked; otherwise the engine gets the path that open.check gave back.
  const about = async (project: Folder, ask: (engine: SyncEngine, project: Folder) => Promise<SyncStatus>) => {
    const engine = await sync.engine();
    return engine ? ask(engine, await open.check(project)) : ({ at: 'hidden' } satisfies SyncStatus);
  };
  // For calls that have no status to fall back on: they refuse where about would answer 'hidden'.
  const needed = async () => {
    const engine = await sync.engine();
    if (engine) return engine;
    throw new Refusal('This copy of Vantora works without Zentrik.');
  };
  // Types do not hold at run time across the bridge. So project paths pass open.check, and further
  // arguments a schema or String, before the engine sees them.
  handlers.add({
    'sync:status': (_event, project) => about(project, (engine, at) => engine.status(at)),
    'sync:check': (_event, project) => about(project, (engine, at) => engine.check(at)),
    'sync:start': (_event, project) => about(project, (engine, at) => engine.start(at)),
    'sync:stop': (_event, project) => about(project, (engine, at) => engine.stop(at)),
    'sync:send': (_event, project, options = {}) =>
      about(project, (engine, at) => engine.sendProject(at, sendOptions.parse(options))),
    'sync:confirmSend': (_event, project) => about(project, (engine, at) => engine.confirmSend(at)),
    'sync:cancel': (_event, project) => about(project, (engine, at) => engine.cancelSend(at)),
    'sync:get': (_event, project) => about(project, (engine, at) => engine.getProject(at)),
    'sync:discardConflict': (_event, project, id) =>
      about(project, (engine, at) => engine.discardConflict(at, String(id))),
    'sync:fetchForCompare': async (_event, project, request) =>
      (await needed()).fetchForCompare(await open.check(project), compareRequest.parse(request)),
    'sync:handOffCompare': async (_event, project, session, jobId) =>
      (await needed()).handOffCompare(await open.check(project), String(session), jobId && String(jobId)),
    'sync:releaseCompare': async (_event, project, session) =>
      (await needed()).releaseCompare(await open.check(project), String(session)),
    'sync:keepMine': async (_event, project, seen) =>
      (await needed()).keepMine(await open.check(project), seenVersions.parse(seen)),
    'sync:takeLatest': async (_event, project, seen) =>
      (await needed()).takeTheirs(await open.check(project), seenVersions.parse(seen)),
    'sync:saveMineAsCopy': async (_event, project, conflicts) =>
      (await needed()).saveMineAsCopy(await open.check(project), ids.parse(conflicts)),
    'sync:workspaces': async () => (await sync.engine())?.workspaces() ?? [],
    ...buildCloudHandlers(host, sync.engine),
  } satisfies Partial<Handlers<typeof syncBridge>>);

  // What this launch has settled is known to no later one.
  void projectsOf(host).notes.arrived.then(async (moves) => {
    // Asking for the engine is enough, since its making follows the moved folders. Without moves
    // or bindings there is nothing to carry over and it stays unloaded.
    if (moves.length && (await hasAny('bindings'))) await sync.engine();
  });

  // The project that was opened last, set by projectOpening and read by asEditor.
  let shown: Folder | undefined;
  // Uses opened and not engine, so that the question alone never loads the engine.
  joints.provide('asEditor', async () => (shown === undefined ? undefined : (await sync.opened())?.asEditor(shown)));
  joints.hear('projectOpening', async (project) => {
    shown = project;
    // Comes after shown is set, so asEditor knows the project even when there is no install to
    // recover.
    if (!(await hasAny('installs'))) return;
    // Awaited, so that listeners' callers can wait for the recovery. A failed recovery does not
    // fail the opening; a refusal is an expected answer and goes unreported, anything else is
    // noted.
    await (await sync.engine())?.recoverInstall(project).catch((failure: unknown) => {
      if (!(failure instanceof Refusal)) noteError(failure, 'recoverInstall');
    });
  });
  // Without bindings or an engine the answer is a function that does nothing, in place of what
  // leave gives.
  joints.hear('projectMove', async (from) => {
    const engine = (await hasAny('bindings')) ? await sync.engine() : undefined;
    return engine?.leave(from) ?? (() => undefined);
  });
  // False when there is no engine, so the caller can tell that nothing was renamed in the cloud.
  joints.provide('renameInCloud', async (project, name) => (await sync.engine())?.rename(project, name) ?? false);
  // An empty map stands for no owners, so callers need no case of their own for a missing engine.
  joints.provide('cloudOwners', async () => {
    const engine = (await hasAny('bindings')) ? await sync.engine() : undefined;
    return engine?.owners() ?? new Map();
  });
  // Closes only an engine that was made; asking for one here would load it during quitting just to
  // close it.
  quit.step('work', 'sync', async () => (await sync.opened())?.close());
}
