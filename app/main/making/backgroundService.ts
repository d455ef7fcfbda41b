/*
 * Sets up the removal of backgrounds with two ways to do it, one on this computer and one through
 * the service. Both go through one queue of removals, whose busy state also holds back quitting
 * and is reported as work under way. Callers get the parts themselves, along with a price for a
 * span and an answer to who would pay. The account is looked up at each use, since it may come or
 * go while the app runs.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { removeByService } from '@vantora/making/backgrounds/removeByService.ts';
import { createRemovals } from '@vantora/pictures/removals.ts';
import { createLocalRemoval } from '@vantora/pictures/removeHere.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { PlayedSpan } from '@vantora/studio-contracts/bridge/areas/video.ts';
import { backgroundPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { picturesOf } from '../pictures/pictureService.ts';

/** Backgrounds are taken off clips: on this computer, or by the maker's service. */
export const backgroundsOf = oncePerApp((host: Host) => {
  const account = () => host.joints.ask('account');
  // Without an account joint there is no payer, and the paying service is not touched.
  const payer = () => (account() ? payingOf(host).payer : undefined);
  const serviceAddress = async () => (await account()?.access())?.address;
  const here = createLocalRemoval({ ...picturesOf(host), folder: host.paths.data });
  const removals = createRemovals(
    {
      here: here.remove,
      // The project goes in as an argument of its own; the rest of the request is passed on
      // unchanged.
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
  // Its model and its finished pieces lie where the Storage settings clear.
  host.joints.hear('work', () => (removals.isBusy() ? 'the background removal' : undefined));

  return {
    ...{ here, payer, removals, serviceAddress },

    /** What the service takes for it. */
    async removalCredits(project: Folder, clip: ProjectPath, span: PlayedSpan): Promise<number> {
      const { seconds } = await probe(await insideProject(project, clip));
      // A missing start means 0, and a missing end means the length of the clip.
      const [start, end] = [span?.start ?? 0, span?.end ?? seconds ?? 0];
      // The end is cut to the clip. For a clip of 10 seconds and a span from 4 to 12, the price is
      // for 6 seconds. Where the length is unknown, the end of the span counts as it is. A price
      // without an amount becomes 0.
      return backgroundPrice(Math.min(end, seconds ?? end) - start).amount ?? 0;
    },

    /** Who would pay for it now, or what lacks. Nothing where there is no service, or it cannot be asked. */
    async whoPays(
      route: 'background' | 'image' | 'video',
    ): Promise<{ onPlan: boolean } | { need: PayNeed | 'sign-in' } | undefined> {
      const paying = payer();
      if (!paying) return undefined;
      try {
        // An empty body is enough here, as only the choice of payer is wanted and no work is
        // ordered.
        const chosen = await paying.choose({ route: paidRoutes[route].path, body: {}, headers: {} });
        return 'need' in chosen ? { need: chosen.need } : { onPlan: chosen.by.payer === 'plan' };
      } catch {
        // The choice failed. For a person who is signed in the reason stays unknown, so nothing is
        // said; otherwise the missing sign-in is named.
        return (await account()?.signedIn()) ? undefined : { need: 'sign-in' };
      }
    },
  };
});
