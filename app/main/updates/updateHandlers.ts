/*
 * Answers the window's requests about updates by passing them to the updater, the settings and the
 * build pick, which `updatesOf` shares across the app. In a copy without an updater, the status
 * comes from `idle`, while checking and installing do nothing.
 */
import type { updateBridge } from '@vantora/studio-contracts/bridge/areas/update.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { releasesOf } from '@vantora/updates/buildRecord.ts';
import { listBuilds } from '@vantora/updates/feed/listBuilds.ts';
import { existsSync } from 'node:fs';
import { cpus } from 'node:os';
import { vodiOf } from '../flags/vodi.ts';
import type { Host } from '../host.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import { createBuildPick } from './buildPick.ts';
import { updatesOf } from './updateService.ts';

/** The page with the downloads for this computer. One that translates old programs names the processor it plays. */
function downloadPage(page: string): string {
  const address = new URL(page);
  address.searchParams.set('system', process.platform);
  // A copy built for x64 but translated on an Apple chip would report x64 as its own architecture,
  // so the model name is read instead: "Apple M1" gives arm64, an Intel model x64. Other systems
  // get no `processor`.
  const processor = process.platform === 'darwin' ? cpus()[0]?.model : undefined;
  if (processor) address.searchParams.set('processor', processor.includes('Apple') ? 'arm64' : 'x64');
  return address.href;
}

export function buildUpdateHandlers(host: Host): Handlers<typeof updateBridge> {
  const { openExternal, shell } = host;
  const { build, idle, logFile, platform, releases, settings, updater } = updatesOf(host);
  // Without an updater this stays undefined, and the two handlers that use it fall back to an
  // empty list and to doing nothing.
  const pick =
    updater &&
    createBuildPick({
      isStaff: () => vodiOf(host).isStaff(),
      list: () => listBuilds(releases, platform.key),
      ...{ running: build.label, settings, updater },
    });
  // True for a platform that has an updater but cannot install by itself. `update:auto` then
  // answers null, since there is no automatic installing to switch.
  const sendsBrowser = platform !== undefined && !platform.install;

  return {
    'update:status': () => updater?.status ?? idle!,
    'update:check': () => updater?.check(),
    'update:install': () => void updater?.install(),
    'update:restartNow': () => void updater?.restartNow(),
    // The updater handles the download if the platform cannot install by itself or the record
    // names no page. Otherwise the page opens, and with neither updater nor page the request is
    // refused.
    async 'update:download'() {
      const page = releasesOf(build)?.downloads;
      if (updater && (sendsBrowser || !page)) return void updater.download();
      if (!page) throw new Refusal('This version of Vantora names no page for downloads.');
      await openExternal(downloadPage(page));
    },
    'update:seen': (_event, version) => (typeof version === 'string' ? updater?.markSeen(version) : undefined),
    'update:auto': () => (sendsBrowser ? null : settings.automatic),
    // The choice is saved first: if that write fails, the error goes to the window and
    // `cancelStage` is not reached.
    async 'update:setAuto'(_event, on) {
      if (typeof on !== 'boolean') return;
      await settings.setAutomatic(on);
      if (!on) await updater?.cancelStage();
    },
    'update:builds': () => pick?.builds() ?? { running: '', builds: [] },
    'update:pick': (event, chosen) => pick?.pick(chosen, (question) => askInWindow(host, event, question)),
    async 'update:openLogFolder'() {
      if (!existsSync(logFile)) throw new Refusal('Nothing has been noted about updates yet.');
      await shell.desktop.reveal(logFile);
    },
  };
}
