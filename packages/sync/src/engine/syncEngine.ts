/*
 * Builds the sync engine on what the app around it provides, by wiring parts that share one core:
 * statuses, operations, starting and stopping, comparing and choosing. Sending, getting and the
 * like are written as steps, which run through `perform` or `run` and end in a status for the
 * caller. `core.running` holds the operations under way by project, and cancelling, leaving a
 * folder, a change of person and closing find them there to abort them. Aborting only asks an
 * operation to end, so whoever needs it to be over also waits for its `done`.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Measured } from '../attempts/measureRun.ts';
import { followMovedFolders, moveBindings, noteGone } from '../bindings/moveBindings.ts';
import { createCloudCalls } from '../cloud/cloudCalls.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { publishCardPreview } from '../previews/publishCardPreview.ts';
import type { SyncEngine } from '../records.ts';
import { createChoices } from '../compare/choices.ts';
import { createCompare } from '../compare/createCompare.ts';
import { captureProject } from '../capture/captureProject.ts';
import { cancelUpload, confirmUpload } from '../sending/cancelUpload.ts';
import { withRefusalRules } from '../sending/refusalRules.ts';
import { sendFolder } from '../sending/send.ts';
import { getLatest } from '../getting/getLatest.ts';
import { createEngineCore } from './engineCore.ts';
import { createFinishing } from './finishing.ts';
import { createOperations } from './operations.ts';
import { renameInCloud } from './renameInCloud.ts';
import { SyncRefused } from './runner.ts';
import { createStartStop } from './startStop.ts';
import { createStatuses } from './statuses.ts';
import type { SyncHost } from './syncHost.ts';
import type { Step } from './syncRun.ts';
import { workspacesOf } from './workspaceRows.ts';

export function createSyncEngine(given: SyncHost) {
  // `finishing` is made further down, from the core that is built on this host, so `tell` refers
  // to a name that has no value yet. Nothing may call `tell` before that line has run, or it
  // throws.
  const host: SyncHost = {
    ...given,
    tell(event) {
      given.tell(event);
      finishing.hear(event.projectPath, event.status);
    },
  };
  const core = createEngineCore(host);
  const statuses = createStatuses(core);
  const { perform, run } = createOperations(core, statuses);
  const { start, stop } = createStartStop(core, statuses);

  const ruled = (step: Step) => withRefusalRules(core, step);
  // Callers hand over bare steps, which get the refusal rules here. `published` starts as null in
  // the tally, so an operation that published nothing leaves the card's picture alone.
  const statusOf = async (project: Folder, step: Step, measured?: Measured): Promise<SyncStatus> => {
    const { run, status } = await perform(project, ruled(step), measured);
    // Nobody waits for a picture.
    if (run?.tally.published) void publishCardPreview(run, host);
    return status;
  };
  const confirmSend = (project: Folder) => statusOf(project, confirmUpload);
  const finishing = createFinishing(core, confirmSend);

  const getting = { host, memo: core.memo, captureBound: statuses.captureBound, isAgentAt: host.isAgentAt };
  // `end` is taken out so that the spread below does not make it a method of the engine; `close`
  // calls it.
  const { end: endCompare, ...compare } = createCompare({ core, run, statuses });
  const choices = createChoices({ ...getting, statusOf });

  const engine: SyncEngine = {
    start,
    stop,
    status: statuses.status,
    check: statuses.check,
    sendProject(project, options = {}) {
      const send: Step = (run) =>
        sendFolder(run, options, {
          captureBound: statuses.captureBound,
          isAgentAt: host.isAgentAt,
          title: () => host.titleOf(project),
          syncFolder: host.folder,
          receivedIn: host.receivedIn,
        });
      return statusOf(project, send, { step: 'send', entry: 'project' });
    },
    confirmSend,
    async cancelSend(project) {
      // Without a key this refuses before anything is aborted, so a send under way is left as it
      // is.
      if (!(await core.keyOf(project))) throw new SyncRefused('signed-out');
      const operation = core.running.get(project);
      // The running operation has to be over before `cancelUpload` starts as an operation of its
      // own. With nothing running, both lines do nothing.
      operation?.controller.abort();
      await operation?.done;
      return statusOf(project, cancelUpload);
    },
    discardConflict: (project, snapshotId) =>
      statusOf(project, async ({ api, binding }) => {
        await api.discardConflict(binding.ownerSpaceId, binding.compositionId, snapshotId);
        return { next: 'check' };
      }),
    /** Every operation begins with that; this one does nothing else. */
    recoverInstall: (project) => run(project, async () => undefined, { recovering: true }),
    async binding(project) {
      const key = await core.keyOf(project);
      return key ? (await core.read(key)).value : null;
    },

    rename: (project, title) => renameInCloud(core, project, title),
    async owners() {
      const key = await core.keyOf('');
      const bindings = key ? await core.store.list(key.backend, key.account) : [];
      return new Map(
        bindings.flatMap(({ ownerSpaceId, placedIn, projectPath, sharedFrom }) => {
          // A shared project counts for the workspace it was placed in, any other for the one that
          // owns it. Owned by "a", shared and placed in "b", it is listed under "b"; shared but
          // placed nowhere, it is left out.
          const space = sharedFrom ? placedIn : ownerSpaceId;
          return space === undefined ? [] : [[projectPath, space] as const];
        }),
      );
    },
    workspaces: () => workspacesOf(core),

    async getProject(project) {
      const get = ruled((mine) => getLatest(mine, getting));
      // `statusOf` would hand back the status alone, but the attempt and the tally are needed
      // below.
      const { attempt, run, status } = await perform(project, get, { step: 'get', entry: 'project' });
      if (!run?.tally.received) return status;
      // The files are in the project by now, so a failure to note them is reported and the answer
      // still says `installed`.
      if (attempt)
        await host.noteInstalled(project, attempt).catch((failure: unknown) => noteError(failure, 'noteInstalled'));
      return { ...status, installed: true };
    },
    ...compare,
    ...choices,
  };

  const cloud = createCloudCalls(core, statuses);
  const callOff = () => {
    cloud.callOff();
    for (const { controller } of core.running.values()) controller.abort();
  };

  return {
    ...engine,
    cloud,
    /** Whether the person works on somebody else's project; nothing while that is not known. */
    asEditor: core.editors.asEditorNow,
    followMovedFolders: (known?: Parameters<typeof followMovedFolders>[1]) => followMovedFolders(core, known),
    /** For a folder that is about to move. Gets told where it lies afterwards; nowhere when it was thrown away. */
    async leave(project: Folder) {
      // The mark is set before the abort and stays until the returned function is called. A caller
      // has to call that also when the move came to nothing, or the project stays marked as
      // moving.
      core.moving.add(project);
      const operation = core.running.get(project);
      operation?.controller.abort();
      await operation?.done;
      // No folder means that the project is gone, and another path takes its bindings along. The
      // same path as before only lifts the mark.
      return async (at: Folder | undefined) => {
        core.moving.delete(project);
        if (at === undefined) await noteGone(core, project);
        else if (at !== project) await moveBindings(core, project, at);
      };
    },
    /** What of a project travels, also of one that does not sync. */
    capture: (project: Folder, signal?: AbortSignal) =>
      captureProject(project, { memo: core.memo, ...(signal && { signal }) }),
    /** Somebody else is signed in now, or nobody: what was begun for the one before ends. */
    callOff,
    /** Before the app quits. What is under way is written down, and goes on with the next send. */
    async close(): Promise<void> {
      finishing.end();
      endCompare();
      callOff();
      // Only operations that are running at this moment are waited for. The memo ends after them,
      // because captures that are still winding down use it.
      await Promise.all([...core.running.values()].map(({ done }) => done));
      core.memo.end();
    },
  };
}
