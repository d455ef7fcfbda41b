import { removeByService } from '@vantora/making/backgrounds/removeByService.ts';
import { createRemovals } from '@vantora/pictures/removals.ts';
import { createLocalRemoval } from '@vantora/pictures/removeHere.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { picturesOf } from '../pictures/pictureService.ts';

/** Backgrounds are taken off clips: on this computer, or by the maker's service. */
export const backgroundsOf = oncePerApp((host: Host) => {
  const account = () => host.joints.ask('account');
  const payer = () => (account() ? payingOf(host).payer : undefined);
  const serviceAddress = async () => (await account()?.access())?.address;
  const here = createLocalRemoval({ ...picturesOf(host), folder: host.paths.data });
  const removals = createRemovals(
    {
      here: here.remove,
      service: async ({ project, ...work }) => removeByService(project, work, { payer, serviceAddress }),
    },
    (failure) => noteError(failure, 'removeBackground'),
  );
  host.quit.hold({
    name: 'backgrounds',
    holds: removals.isBusy,
    question: 'A background is being removed. Quit and stop it?',
    keep: 'Keep working',
  });
  return { here, payer, removals, serviceAddress };
});
