/*
 * Joins one set of preview checks to the app: openings and first pictures reach it through the
 * host, installs through the returned function. Openings and installs both go through pathKey, so
 * they meet on the same key, and each outcome goes out as a tracking event.
 */
import { previewChecks } from '@vantora/sync/previews/previewChecks.ts';
import type { SyncHost } from '@vantora/sync/engine/syncHost.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';

/** Reports whether films that came from the cloud show their picture when they are first opened here. */
export function watchFirstPictures(host: Host): (...installed: Parameters<SyncHost['noteInstalled']>) => void {
  const checks = previewChecks();
  studioOf(host).firstPicture.hear(checks.heard);
  host.joints.hear('projectOpening', async (project) => checks.opened(pathKey(project)));
  host.cleanup.add(checks.flush);
  return (project, attempt) =>
    checks.installed(pathKey(project), (outcome) => {
      // An attempt may replace sync_contract_version, but step and check come after the spread and
      // stay fixed.
      const fields = { sync_contract_version: 'attempts_v1', ...attempt, step: 'get', check: 'preview' };
      track('desktop_sync_snapshot_checked', { ...fields, outcome });
    });
}
