/*
 * Ties the steps of an install to one run: the host's calls get the run's project path, and a
 * finished install goes into the run's binding, which is then saved.
 */
import type { InstallParts } from '../installs/installSnapshotFiles.ts';
import type { EngineCore } from './engineCore.ts';
import type { SyncRun } from './syncRun.ts';

/** What brings a version from the cloud into the folder of an operation. */
export function installPartsFor(run: SyncRun, { host, memo }: Pick<EngineCore, 'host' | 'memo'>): InstallParts {
  const { key, signal } = run;
  return {
    ...{ key, memo, signal, syncFolder: host.folder },
    async asOneStep(paths, work) {
      await host.asOneStep(key.projectPath, paths, work);
    },
    async noteReceived(paths) {
      await host.noteReceived(key.projectPath, paths);
    },
    async onInstalled({ advanceBase, manifest, manifestSha256, snapshotId }) {
      // Changed in place, because `run.save` writes from this same object.
      if (advanceBase) run.binding.base = { snapshotId, manifest, manifestSha256 };
      delete run.binding.gettingFromCloud;
      await run.save();
    },
  };
}
