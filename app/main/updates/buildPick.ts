/*
 * Lets staff list the builds and move this copy to one of them, or back to the latest. A pick is
 * looked up in the list, confirmed through `ask`, and then handed to the updater. The choice goes
 * into the settings once the updater calls back, or at once if that build is already running.
 */
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { UpdateBuilds } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Updater } from '@vantora/updates/updater.ts';
import type { WindowQuestion } from '../shell/askInWindow.ts';
import type { UpdateSettings } from './updateSettings.ts';

export interface BuildPickParts {
  isStaff: () => boolean;
  /** The builds that this copy could be switched to. */
  list: () => Promise<UpdateBuilds['builds']>;
  running: string;
  settings: Pick<UpdateSettings, 'pinned' | 'stayOn'>;
  updater: Pick<Updater, 'check' | 'install'>;
}

/** The makers switch a copy to another published build, and keep it there. */
export function createBuildPick({ isStaff, list, running, settings, updater }: BuildPickParts) {
  const refuseOthers = () => {
    if (!isStaff()) throw new Refusal('Only Zentrik staff can pick a build.');
  };

  return {
    async builds(): Promise<UpdateBuilds> {
      // Others get an empty list instead of a refusal, along with the running build and the pinned
      // one.
      const { pinned } = settings;
      return { running, builds: isStaff() ? await list() : [], ...(pinned !== undefined && { pinned }) };
    },

    /** `ask`: in the window that wants it. */
    async pick(build: unknown, ask: (question: WindowQuestion) => Promise<boolean>): Promise<void> {
      refuseOthers();
      // Null means back to the latest. The pin has to go first, because the updater's look for a
      // release consults `settings.pinned`; `install` then runs without a pick.
      if (build === null) {
        await settings.stayOn(undefined);
        await updater.check();
        return void updater.install();
      }
      // `build` is unchecked input, and strict equality with a listed label is what validates it.
      // From here on the code uses the label from the list.
      const found = (await list()).find((one) => one.build === build);
      if (!found) throw new Refusal(`${String(build)} is not one of the builds to pick.`);
      const { bad, build: label, date, holds } = found;
      if (bad) throw new Refusal(`${label} is marked bad, so it can't be picked.`);

      // A label without a number never makes a pick older: a missing one becomes Infinity on the
      // left or -Infinity on the right, and both make the comparison false. b8 picked while b9
      // runs does count as older.
      const isOlder = (buildNumber(label) ?? Infinity) < (buildNumber(running) ?? -Infinity);
      const asked = `${CHANNEL.name} asked to switch to build ${label}${date && `, from ${date}`}.`;
      const older = isOlder ? ` It is older than ${running}, the build you are running.` : '';
      const then = `The app will quit and relaunch, then stay on ${label} until you pick Latest in Settings > Updates.`;
      const isSure = await ask({
        kind: 'warning',
        message: `Switch to ${label}?`,
        detail: `${asked}${older} ${then}\n\nSwitch only if you just chose this yourself.`,
        yes: 'Switch Build',
      });
      if (!isSure) throw new Refusal('Not switched.');
      refuseOthers(); // somebody else may have signed in meanwhile
      const stay = () => settings.stayOn({ build: label, holds });
      // The build is in its place by then, and a full disk must not undo that.
      const installed = () => stay().catch((failure: unknown) => noteError(failure, 'buildPick'));
      // With the picked build already running there is nothing to install, so only the pin is
      // written. On that path a failed write reaches the caller.
      if (label !== running) return void updater.install({ pick: { version: label, isRollback: false, installed } });
      await stay();
      await updater.check();
    },
  };
}
