import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type Attempt, type Measured, measureRun } from '../attempts/measureRun.ts';
import { syncOperations } from '../attempts/syncOperations.ts';
import type { EngineCore } from './engineCore.ts';
import { createRunner } from './runner.ts';
import type { Statuses } from './statuses.ts';
import type { Step, SyncRun } from './syncRun.ts';

interface Performed {
  status: SyncStatus;
  run: SyncRun | undefined;
  /** What the reports know it by, for what is told of it later. */
  attempt: Attempt | undefined;
}

/** Operations that pages and agents ask for: whatever happens in one, it ends with the project's status. */
export function createOperations(core: EngineCore, statuses: Statuses) {
  const run = createRunner(core, statuses);
  const operations = syncOperations();

  async function statusAfter(projectPath: Folder, step: Step, note: (run: SyncRun) => void): Promise<SyncStatus> {
    const key = await core.keyOf(projectPath);
    const generation = key && core.generation(key);
    const result = await run(projectPath, (mine) => {
      note(mine);
      return step(mine);
    });
    switch (result.next) {
      case 'check':
        return statuses.check(projectPath);
      case 'local':
        return statuses.tell(projectPath, await statuses.status(projectPath));
      case 'status':
        // For somebody else, or another binding, it says nothing.
        return key && core.generation(key) === generation && (await core.isStill(key))
          ? statuses.tell(projectPath, result.status)
          : statuses.check(projectPath);
    }
  }

  return {
    run,
    /** Called off, it is no failure. `measured`: the reports on usage hear of it. */
    async perform(projectPath: Folder, step: Step, measured?: Measured): Promise<Performed> {
      let mine: SyncRun | undefined;
      let measure: ReturnType<typeof measureRun> | undefined;
      try {
        const status = await statusAfter(projectPath, step, (begun) => {
          mine = begun;
          measure = measured && measureRun(begun, measured, operations, core.host.userId());
        });
        measure?.end(status);
        return { status, run: mine, attempt: measure?.attempt };
      } catch (failure) {
        measure?.end(mine?.signal.aborted ? 'cancelled' : 'error');
        if (!mine?.signal.aborted) {
          // Pages show what was told last, and nobody works on it any more.
          if (mine) statuses.tell(projectPath, await statuses.status(projectPath));
          throw failure;
        }
        const status = statuses.tell(projectPath, await statuses.status(projectPath));
        return { status, run: mine, attempt: measure?.attempt };
      }
    },
  };
}
