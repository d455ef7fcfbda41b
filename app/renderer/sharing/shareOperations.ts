import type { AccessMode, ReviewRole } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import type { Share } from './createShare.ts';

/** After its page was removed: the new link is open to anyone who has it. */
export const shareAgain = (share: Share) => share.run(() => desktop.review.shareHere(share.project, 'public'));

/** From the account that is signed in; the link of the other one stays with it. */
export const shareHere = (share: Share) => share.run(() => desktop.review.shareHere(share.project));

export async function switchAccount(): Promise<void> {
  try {
    await desktop.account.signIn({ chooseAccount: true });
  } catch (failure) {
    noticeChannel('share').showNotice(failureSentence(failure, 'The sign-in could not begin. Try again.'), 'error');
  }
}

export const addVersion = (share: Share) => share.run(() => desktop.review.addVersion(share.project));

export const requestReview = (share: Share) => share.run(() => desktop.review.requestReview(share.project));

/** Makes a new link; who may open it stays as it was. */
export const turnOn = (share: Share) =>
  share.run(() => desktop.review.share(share.project, undefined, share.now().status?.access));

export const setAccess = (share: Share, change: { access: AccessMode } | { role: ReviewRole }) =>
  share.run(() => desktop.review.setAccess(share.project, change));

/** In the place of the page that is gone the panel offers a new one. */
export function afterRemoval(share: Share): void {
  share.set({ status: null, copied: null, copyWarning: null });
  if (share.now().isOpen) void share.press();
}

/** Where the app asks the person itself. */
export async function removeLink(share: Share, reviewProject: string): Promise<void> {
  const status = await share.run(() => desktop.review.removeProject(reviewProject, share.project).then(() => null));
  if (status === null) afterRemoval(share);
}
