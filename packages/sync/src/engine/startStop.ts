/*
 * Binds a project to a new copy in the cloud and unbinds it again. A start picks the workspace,
 * tries a capture, stores the binding and only then creates the composition. Each step returns a
 * status if the start ends there, or undefined if a check shall tell how the project stands.
 * Writes go through the project's lane with the generation from the beginning, so a start that has
 * been overtaken changes no record.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { SyncApiError, type SyncRefusal } from '../api/syncApiError.ts';
import { bindingId } from '../bindings/bindingStore.ts';
import type { BindingKey, SyncBinding } from '../records.ts';
import { captureSaved } from '../sending/captureWait.ts';
import { refusedStatus } from '../status/composeStatus.ts';
import { failureOf } from '../status/failureOf.ts';
import type { EngineCore } from './engineCore.ts';
import { ensureComposition } from './remoteState.ts';
import { signedInSpace } from './serviceReads.ts';
import type { Statuses } from './statuses.ts';

/** After any other the project stays bound, and gets its place in the cloud with a later check. */
const endsStart: SyncRefusal[] = [
  ...(['not-enabled', 'byok', 'no-write-role', 'limit-reached', 'forbidden', 'not-found', 'too-large'] as const),
];

/** Gives a project a copy in the cloud, and parts it from that. */
export function createStartStop(core: EngineCore, { captureBound, check, status, tell }: Statuses) {
  const { host, lanes, reads, running, store } = core;
  // Starts under way, by binding id, each with the generation that it began under.
  const starting = new Map<string, { generation: number; run: Promise<SyncStatus> }>();

  /** Nothing: the binding is made, and a check says how it stands. */
  async function bind(key: BindingKey, generation: number): Promise<SyncStatus | undefined> {
    const { projectPath } = key;
    // Already bound: nothing is made, and the caller goes on to a check.
    if ((await core.read(key)).value) return undefined;
    const spaces = await reads.spaces();
    if (!spaces) return { at: 'offline', changes: null };
    const space = signedInSpace(spaces);
    if (!space) return { at: 'off', reason: 'no-write-role' };
    const before = await status(projectPath);
    // 'hidden' passes as well: a noted 'not-enabled' doesn't stop a new start from asking the
    // service. Other answers, such as 'off' for a project made elsewhere, end it here. The
    // workspaces had to be read first, since this status only looks at known ones.
    if (before.at !== 'not-synced' && before.at !== 'hidden') return before;

    // The result is dropped on purpose: the read fills the cache from which `captureBound` takes
    // its push limits.
    await reads.limits(key, space.space_id);
    const binding: SyncBinding = {
      ...{ ...key, version: 1, compositionId: randomUUID(), ownerSpaceId: space.space_id, boundAt: Date.now() },
      ...{ base: null, inflight: null, savedHere: [] },
      owner: { name: space.name, kind: space.kind === 'personal' ? 'personal' : 'team' },
    };
    // Captured before anything is stored, so a project that is too big or has problems is never
    // bound.
    const captured = await captureSaved(() => captureBound(binding));
    if (captured.at === 'too-big') return { at: 'off', reason: 'too-big', tooBig: captured.over };
    if (captured.at === 'problems')
      return { at: 'failed', failure: { reason: 'capture', problems: captured.problems } };
    const isBound = await lanes.write(bindingId(key), generation, () => core.bindAnew(binding));
    return isBound ? createInCloud(binding, generation) : undefined;
  }

  async function createInCloud(binding: SyncBinding, generation: number): Promise<SyncStatus | undefined> {
    const { account, backend, ownerSpaceId, projectPath } = binding;
    const asked = { api: core.apiFor(binding, binding), title: () => host.titleOf(projectPath) };
    try {
      // The binding with its `compositionId` is stored by now. After a failure that doesn't end
      // the start, a later check therefore asks for the same composition instead of making a
      // second one.
      const made = await ensureComposition(binding, asked);
      if (!(await lanes.write(bindingId(binding), generation, () => store.write(made)))) return undefined;
    } catch (failure) {
      if (!(failure instanceof SyncApiError)) throw failure;
      return refusedStart(binding, failure);
    }
    await host.becomeOwn(projectPath, ownerSpaceId);
    await store.noteRefusal(backend, account, ownerSpaceId, null);
    // The limits were read before the project had its place; the next check asks for them anew.
    reads.forgetLimits(binding, ownerSpaceId);
    track('desktop_sync_started');
    return undefined;
  }

  async function refusedStart(binding: SyncBinding, { details, kind }: SyncApiError): Promise<SyncStatus | undefined> {
    const { account, backend, ownerSpaceId } = binding;
    const refused = refusedStatus({ ...details, kind }, binding, null);
    track('desktop_sync_failed', { step: 'start', ...failureOf(refused), ...(details.code && { code: details.code }) });
    // Offline, for one, comes through here: the binding stays, and the check that follows tells
    // the status.
    if (!endsStart.includes(kind)) return undefined;
    // Nothing stays bound to what was never made.
    await core.unbind(binding);
    reads.forgetLimits(binding, ownerSpaceId);
    // Only these two are noted, where later statuses look for them; the others are told once, with
    // the status returned here.
    if (kind === 'not-enabled' || kind === 'byok') {
      await store.noteRefusal(backend, account, ownerSpaceId, { kind, at: Date.now() });
    }
    return refused;
  }

  return {
    /** However often it is asked for, the project is bound once. */
    async start(projectPath: Folder): Promise<SyncStatus> {
      const key = await core.keyOf(projectPath);
      if (!key) return tell(projectPath, await status(projectPath));
      const [id, generation] = [bindingId(key), core.generation(key)];
      const known = starting.get(id);
      // Joined only within the same generation. A newer start replaces an older one in the map,
      // which is why the clean-up below compares entries before it deletes.
      if (known?.generation === generation) return known.run;
      const run = bind(key, generation).then((ended) => (ended ? tell(projectPath, ended) : check(projectPath)));
      const mine = { generation, run };
      starting.set(id, mine);
      return run.finally(() => starting.get(id) === mine && starting.delete(id));
    },

    /** What is in the cloud stays there. */
    async stop(projectPath: Folder): Promise<SyncStatus> {
      const key = await core.keyOf(projectPath);
      if (key) {
        const operation = running.get(projectPath);
        // Called off and waited for before the unbinding, since an operation that still runs could
        // save its binding in the meantime.
        operation?.controller.abort();
        await operation?.done;
        await core.unbind(key);
        await host.becomeOwn(projectPath);
        track('desktop_sync_stopped');
      }
      return tell(projectPath, await status(projectPath));
    },
  };
}
