import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { UpdateBuilds } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { listBuilds } from '@vantora/updates/feed/listBuilds.ts';
import { vodiOf } from '../flags/vodi.ts';
import type { Host } from '../host.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import { updatesOf } from './updateService.ts';

/** The makers switch a copy to another published build, and keep it there. */
export function createBuildPick(host: Host) {
  const { build: running, platform, releases, settings, updater } = updatesOf(host);
  const list = async () => (updater ? listBuilds(releases, platform.key) : []);

  const refuseOthers = () => {
    if (!vodiOf(host).isStaff()) throw new Refusal('Only Zentrik staff can pick a build.');
  };

  return {
    async builds(): Promise<UpdateBuilds> {
      const { pinned } = settings;
      const builds = vodiOf(host).isStaff() ? await list() : [];
      return { running: running?.label ?? '', builds, ...(pinned !== undefined && { pinned }) };
    },

    async pick(event: CallEvent, build: unknown): Promise<void> {
      refuseOthers();
      if (build === null) {
        await settings.stayOn(undefined);
        await updater?.check();
        void updater?.install();
        return;
      }
      const found = (await list()).find((one) => one.build === build);
      if (!found || !updater) throw new Refusal(`${String(build)} is not one of the builds to pick.`);
      const { bad, build: label, date, holds } = found;
      if (bad) throw new Refusal(`${label} is marked bad, so it can't be picked.`);

      const isOlder = (buildNumber(label) ?? Infinity) < (buildNumber(running.label) ?? -Infinity);
      const asked = `${CHANNEL.name} asked to switch to build ${label}${date && `, from ${date}`}.`;
      const older = isOlder ? ` It is older than ${running.label}, the build you are running.` : '';
      const then = `The app will quit and relaunch, then stay on ${label} until you pick Latest in Settings > Updates.`;
      const isSure = await askInWindow(host, event, {
        kind: 'warning',
        message: `Switch to ${label}?`,
        detail: `${asked}${older} ${then}\n\nSwitch only if you just chose this yourself.`,
        yes: 'Switch Build',
      });
      if (!isSure) throw new Refusal('Not switched.');
      refuseOthers(); // somebody else may have signed in meanwhile
      void updater.install({ pick: { build: label, installed: () => settings.stayOn({ build: label, holds }) } });
    },
  };
}
