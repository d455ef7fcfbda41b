import { createLogFile } from '@vantora/diagnostics/logFile.ts';
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { isOnline } from '@vantora/system/http/isOnline.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { type BuildRecord, readBuildRecord, releasesOf } from '@vantora/updates/buildRecord.ts';
import { readUpdateMark, writeUpdateMark } from '@vantora/updates/earlierFailure.ts';
import { createReleaseFolder, releaseFiles } from '@vantora/updates/feed/releaseFeed.ts';
import { checkVerdict } from '@vantora/updates/feed/verdict.ts';
import { createRestartWait } from '@vantora/updates/install/restartWait.ts';
import { type UpdatePlatform, platformOf } from '@vantora/updates/platform.ts';
import { toldByInstall } from '@vantora/updates/openedByUpdate.ts';
import type { UpdateEvent } from '@vantora/updates/updateEvent.ts';
import { createUpdateFailures } from '@vantora/updates/updateFailures.ts';
import { createUpdater } from '@vantora/updates/updater.ts';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { afterUpdate, quietly } from '../launchArguments.ts';
import { reopen } from '../reopen.ts';
import { restartHolders } from './restartHolders.ts';
import { readUpdateSettings } from './updateSettings.ts';

/** A fake release is found so long after the look for it. */
const fakeAfterMs = 800;

/** A release that a developer plays: its one event follows each look, and nothing is ever installed. */
const fakeRelease = (event: string) => ({
  build: { label: process.env.VNA_BUILD_LABEL ?? 'b1', sha: 'sources' },
  platform: { key: 'linux', dest: process.execPath, install: () => new Promise<string>(() => {}) },
  look: () => wait(fakeAfterMs, JSON.parse(event) as UpdateEvent),
});

type Disabled = UpdateStatus & { state: 'idle' };

interface Source {
  build: BuildRecord;
  platform: UpdatePlatform;
  look?: () => Promise<UpdateEvent>;
}

/** Where this copy gets its updates from, or why it gets none. */
function sourceOf({ log, paths }: Host): Source | Disabled {
  const without = (why: string, disabled: NonNullable<Disabled['disabled']>): Disabled => {
    log(`[updater] updates disabled: ${why}`);
    return { state: 'idle', disabled };
  };
  if (!paths.packaged) {
    const { VANTORA_UPDATE_FAKE_EVENT: event } = process.env;
    if (event) return fakeRelease(event);
    return { state: 'idle', reason: 'dev build: the updater only runs in a packaged app' };
  }
  const build = readBuildRecord(paths.resources);
  if (!build) return without('this bundle names no build', 'no_build_commit');
  if (!releasesOf(build)) return without("this build's channel publishes no release feed", 'walk_build');
  const platform = platformOf({ deb: build.deb === true, folder: join(paths.data, 'update') });
  return platform ? { build, platform } : without('not running from an AppImage', 'not_appimage');
}

/** The updates of this copy; without `updater` there are none, and `idle` says why. */
export const updatesOf = oncePerApp((host: Host) => {
  const { joints, openExternal, paths, quit, shell } = host;
  const file = (name: string) => join(paths.data, name);
  const logFile = join(paths.data, 'logs', 'update.log');
  const settings = readUpdateSettings(file('updates.json'));
  const source = sourceOf(host);
  if ('state' in source) return { idle: source, logFile, settings };

  const { build, platform } = source;
  const { label, sha } = build;
  const log = createLogFile(logFile);
  const releases = createReleaseFolder(releasesOf(build) ?? { folder: '', keys: [] }, { log });
  const marked = { label, dest: platform.dest };
  /** How the app is opened again, once that is certain. */
  let reopenWith: string[] | undefined;
  /** The person has closed it, and may have it back for a moment. */
  let isHidden = false;
  quit.onHidden((now) => (isHidden = now));
  const installsAlone = () => settings.automatic && platform.install !== undefined && !platform.asksPassword;

  const updater = createUpdater({
    running: { label, sha },
    platform,
    look:
      source.look ??
      (async () =>
        checkVerdict(await releases.feed(releaseFiles.latest, platform.key), {
          label,
          sha,
          deb: platform.key === 'deb',
          keeps: (one) => one === settings.pinned,
        })),
    feed: (name) => releases.feed(name, platform.key),
    isAutomatic: installsAlone,
    mayRestart: createRestartWait({
      holding: () => restartHolders(host),
      log,
    }),
    // Its file is already another one: what fails now must not undo that.
    committed: () =>
      writeUpdateMark(file('update-mark.json'), marked).catch((failure: unknown) => noteError(failure, 'updateMark')),
    relaunch() {
      if (quit.begun) return; // by the person, who does not want to see it again
      // Who works elsewhere by now is not to be disturbed by the new window.
      if (!isHidden) reopenWith = shell.windows.focused() ? [afterUpdate] : [afterUpdate, quietly];
      void quit.now();
    },
    openDownload: openExternal,
    earlier: readUpdateMark(file('update-mark.json'), marked, log).then((found) => toldByInstall ?? found),
    isAfterCrash: () => joints.ask('hasCrashed')?.() ?? false,
    failures: createUpdateFailures(isOnline),
    log,
  });
  // The new copy waits for the end of this one.
  quit.step('update', 'update', () => (reopenWith ? reopen(process.env, reopenWith) : updater.quit()));

  return { updater, logFile, settings, build, platform, releases, installsAlone };
});
