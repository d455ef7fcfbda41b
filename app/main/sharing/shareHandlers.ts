/*
 * Publishes projects to public pages, stops that again and turns older links off. The handlers
 * check the folder and ask the person where needed, `publish` does the work and its tracking, and
 * `inWords` turns failures into text for the page. Project contents come from the sync engine, so
 * publishing depends on it.
 */
import { NOT_SHARED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { answersShown, readAnswers } from '@vantora/sharing/records/reviewAnswers.ts';
import { createPublicPages } from '@vantora/sharing/publicPage/publicPage.ts';
import { createShareCall } from '@vantora/sharing/publicPage/shareCall.ts';
import { ShareLinkFailed } from '@vantora/sharing/publicPage/shareLinkFailed.ts';
import type { shareBridge } from '@vantora/studio-contracts/bridge/areas/share.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { syncOf } from '../sync/syncService.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import type { Sharing } from './sharingService.ts';

const site = CHANNEL.signinSite ? new URL(CHANNEL.signinSite).host : 'Zentrik';
/**
 * Only an explicit true counts. A flag that is not known yet leaves the older links alone.
 */
const mayEndOld = () => flagNow('desktop-old-link-off') === true;

/** A public page shows all of a project to anyone: the person is asked before the first byte. */
export function buildShareHandlers(host: Host, sharing: Sharing): Handlers<typeof shareBridge> {
  const { open, recents } = projectsOf(host);
  const pages = createPublicPages({
    site,
    call: createShareCall(sharing.readAccess),
    service: sharing.service,
    async capture(project) {
      // The engine is asked for at each capture, as it may be missing at one time and there at
      // another. Without it the failure carries the reason `expired`, which the tracking below
      // reports.
      const engine = await syncOf(host).engine();
      if (!engine) throw new ShareLinkFailed('Sign in with your Zentrik account, then share.', 'expired');
      return engine.capture(project);
    },
    onProgress: (projectPath, publishing) => host.emit('share:progress', { projectPath, publishing }),
  });

  // A refusal already has words for the person and passes unchanged. Anything else is noted and
  // replaced by the fallback, with the first failure kept as its cause.
  async function inWords<Result>(fallback: string, work: () => Promise<Result>): Promise<Result> {
    return work().catch((failure: unknown) => {
      if (isRefusal(failure)) throw failure;
      noteError(failure, 'publicPage');
      throw new Refusal(fallback, { cause: failure });
    });
  }

  async function publish(project: Folder) {
    // Has to be read before publishing: afterwards the page is live, and a first share would count
    // as an update.
    const kind = (await pages.isLive(project)) ? 'update' : 'first';
    const from_copy = (await recents.find(project))?.sharedCopy ? 'yes' : 'no';
    // Read before the upload and handed to `answersShown` only after it has succeeded. A failed
    // publish therefore leaves the answers for the next try.
    const answers = await readAnswers(project);
    try {
      const state = await pages.publish(project, await sharing.nameOf(project));
      if (answers) await answersShown(project, answers);
      track('desktop_share_published', { kind, from_copy, from_review: answers ? 'yes' : 'no' });
      return state!;
    } catch (failure) {
      // Failures of another kind are tracked as `other`. The failure is thrown on, so that
      // `inWords` can still word it.
      const reason = failure instanceof ShareLinkFailed ? failure.reason : 'other';
      track('desktop_share_failed', { kind, from_copy, reason });
      throw failure;
    }
  }

  return {
    'share:status': async (_event, path) => pages.status(await open.check(path)),
    async 'share:publish'(event, path) {
      const project = await open.check(path);
      // Asked outside `inWords`, so a no ends in its own refusal and is neither noted as an error
      // nor tracked as a failed share.
      const isMeant = await askInWindow(host, event, {
        message: `Share “${await sharing.nameOf(project)}” with anyone who has the link?`,
        detail: `All files of this project go to a public page on ${site}. Whoever has the link can watch the film and get a copy of the project.`,
        yes: 'Share',
      });
      if (!isMeant) throw new Refusal(NOT_SHARED);
      return inWords("Couldn't share this project. Try again.", () => publish(project));
    },
    async 'share:unshare'(_event, path) {
      const project = await open.check(path);
      // The stop is tracked only after it has worked, as a failure leaves the method here.
      const state = await inWords("Couldn't stop sharing this project. Try again.", () => pages.stop(project));
      track('desktop_share_stopped');
      return state;
    },
    'share:oldLink': async (_event, path) => mayEndOld() && pages.oldLinkLive(await open.check(path)),
    async 'share:oldLinkOff'(_event, path) {
      // With the flag off the answer is false before the path is even checked.
      if (!mayEndOld()) return false;
      const project = await open.check(path);
      const wasOn = await inWords("Couldn't turn the older link off. Try again.", () => pages.stopOldLink(project));
      // Counted only if a link was really on, so repeated calls do not add up.
      if (wasOn) track('desktop_share_link_off', { how: 'old_link' });
      return wasOn;
    },
  };
}
