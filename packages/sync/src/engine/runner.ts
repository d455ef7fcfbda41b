/*
 * Lets one operation at a time work on a project. `begin` enters it in `running`; the run then
 * claims the stored binding, finishes an interrupted install and hands a `SyncRun` to the caller's
 * step. The generation taken at the start guards each save: once it is out of date, the run is
 * aborted instead of written. However the step ends, the project is freed and `done` resolves.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { bindingId } from '../bindings/bindingStore.ts';
import { finishInterruptedInstall } from '../installs/installSnapshotFiles.ts';
import type { SyncBinding } from '../records.ts';
import type { EngineCore } from './engineCore.ts';
import { installPartsFor } from './installParts.ts';
import type { Statuses } from './statuses.ts';
import type { SyncRun } from './syncRun.ts';
import { newTally } from './syncTally.ts';

const sentences = {
  'signed-out': 'You’re signed out. Sign in with your Zentrik account, then try again.',
  busy: 'This project is syncing already. Wait until that’s done, or stop it.',
  unbound: 'This project doesn’t sync yet. Start syncing it first.',
};

/** Why an operation of sync did not begin. */
export class SyncRefused extends Refusal {
  readonly kind: keyof typeof sentences;

  constructor(kind: keyof typeof sentences) {
    super(sentences[kind]);
    this.kind = kind;
  }
}

interface RunOptions {
  /** Of the comparison that begins it. */
  session?: string;
  /**
   * A run with this set is waited for by the next one, which would otherwise be refused as busy.
   */
  recovering?: boolean;
}

/**
 * Runs an operation on a bound project: one at a time for each, in the name of who is signed in now, and after whatever a
 * crash has left unfinished there.
 */
export function createRunner(core: EngineCore, { tell }: Pick<Statuses, 'tell'>) {
  const { activity, host, lanes, moving, running, store } = core;

  /** Registered before anything is waited for: a second call finds it. */
  async function begin(
    projectPath: Folder,
    { recovering = false, session = null }: { recovering?: boolean; session?: string | null },
  ) {
    const key = await core.keyOf(projectPath);
    if (!key) throw new SyncRefused('signed-out');
    // Looks again after each wait, since another waiting call may have come first. From the last
    // look to `running.set` nothing may be awaited, or two operations could both get in.
    for (let other = running.get(projectPath); other; other = running.get(projectPath)) {
      if (!other.recovering) throw new SyncRefused('busy');
      await other.done;
    }
    if (moving.has(projectPath)) throw new SyncRefused('busy');
    const controller = new AbortController();
    let end = () => undefined as void;
    // Only ever resolved, so whoever waits for it doesn't get the failure of this run.
    const done = new Promise<void>((resolve) => (end = resolve));
    running.set(projectPath, { controller, done, session, recovering });
    return { key, controller, end };
  }

  /** What others have added to the record since stays in it. */
  async function saveRun(run: SyncRun, generation: number, controller: AbortController) {
    const { key, binding } = run;
    const isWritten = await lanes.write(bindingId(key), generation, async () => {
      const stored = await store.read(key);
      const { base, composition, etag, gettingFromCloud, inflight, savedHere, seen } = binding;
      // Laid over the stored record last. A field that is undefined here still overrides, so a
      // `gettingFromCloud` that the run has deleted doesn't come back from the store.
      const own = { base, composition, etag, gettingFromCloud, inflight, savedHere, seen };
      await store.write({ ...binding, ...stored, ...own } as SyncBinding);
    });
    if (isWritten) return;
    // The write was turned down: the abort reaches whatever listens to the signal, and the throw
    // ends the caller's step.
    controller.abort();
    controller.signal.throwIfAborted();
  }

  return async function run<Result>(
    projectPath: Folder,
    step: (run: SyncRun) => Promise<Result>,
    options: RunOptions = {},
  ): Promise<Result> {
    // Stays outside the `try`: a refused call must not remove the entry of the run that it was
    // refused for.
    const { controller, end, key } = await begin(projectPath, options);
    const { signal } = controller;
    const id = bindingId(key);
    const generation = lanes.generation(id);
    const who = host.who();
    try {
      const binding = await lanes.claim(id, () => store.read(key));
      // The generation was read before the wait for the lane; if it has moved on, the binding just
      // read must not be worked with.
      if (lanes.generation(id) !== generation) controller.abort();
      signal.throwIfAborted();
      if (!binding) throw new SyncRefused('unbound');
      const mine: SyncRun = {
        ...{ key, signal, binding, api: core.apiFor(key, binding, signal), tally: newTally() },
        report(status: SyncStatus) {
          activity.set(id, status);
          // The activity is noted in any case, but pages hear of it only while the same person is
          // signed in.
          if (host.who() === who) tell(projectPath, status);
        },
        save: () => saveRun(mine, generation, controller),
        async stage(name, work) {
          mine.tally.stage = name;
          return work();
        },
      };
      await finishInterruptedInstall(installPartsFor(mine, core));
      return await step(mine);
    } finally {
      running.delete(projectPath);
      activity.delete(id);
      end();
    }
  };
}
