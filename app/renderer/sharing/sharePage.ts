/*
 * Turns what is known of a share page's video into one state, and into the sentences shown for it.
 * `sharePageState` picks the state by a fixed order of checks; `shareLine` builds on it and adds
 * the count of unsent changes to say whether the page is behind its project. The upload wording is
 * separate and depends just on the step it is given.
 */
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { ReviewStatus, ShareVersion, UploadStep } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { relativeTime } from '../frame/relativeTime.ts';

/** Where the video of a share page stands. */
export type SharePageState =
  | { at: 'exporting'; step: UploadStep }
  | { at: 'held'; sentence: string }
  | {
      at: 'failed';
      sentence: string;
      action: 'retry' | 'none' | 'export';
      /** The video may go without the project's files, which were to go with it. */
      mayGoAlone?: true;
      moderation?: { blocked: boolean; reviewRequest?: 'available' | 'requested' | 'resolved'; lastStrike: boolean };
    }
  | { at: 'on-page'; exportedAt: Epoch }
  | { at: 'ready'; first: boolean }
  | { at: 'export-first'; changed: boolean; notMp4: boolean };

const heldSentence = 'Vantora is taking a closer look at this video. People with the link can watch it after that.';
const slowSentence = 'This takes longer than usual. You can close this, it goes on by itself.';
const checkSentence = 'Vantora is checking the video before people with the link can watch.';

/**
 * The order decides: a running export hides an older failure, and a failure hides a video that is
 * still current. `held` counts only together with a failure.
 */
export function sharePageState(version: ShareVersion): SharePageState {
  const { blocked, exportHelps, exporting, failure, filesMissing, held, last, rejection, retryable, source } = version;
  if (exporting) return { at: 'exporting', step: exporting };
  if (failure && held) return { at: 'held', sentence: heldSentence };
  if (failure) {
    // Spreading a false or undefined condition adds no key, so `mayGoAlone` and `moderation` are
    // then absent. The rejection is spread last, so its fields win over the defaults before it.
    return {
      at: 'failed',
      sentence: failure,
      action: retryable ? 'retry' : exportHelps ? 'export' : 'none',
      ...(filesMissing && { mayGoAlone: true }),
      ...((blocked || rejection) && {
        moderation: { blocked: blocked === true, lastStrike: false, ...rejection },
      }),
    };
  }
  if (last?.current) return { at: 'on-page', exportedAt: last.exportedAt };
  if (source === 'ready') return { at: 'ready', first: !last };
  return { at: 'export-first', changed: last !== null, notMp4: source === 'not-mp4' };
}

export function uploadStepSentence({ late, screening, slow, step }: UploadStep): string {
  // A hold is told first, even when the step is also marked slow; `late` matters just while the
  // screening is still checking.
  if (step === 'checking' && screening === 'held') return heldSentence;
  if (step === 'checking' && screening === 'checking') return late ? slowSentence : checkSentence;
  if (slow) return slowSentence;
  if (step === 'checking') return checkSentence;
  return step === 'processing' ? 'Vantora is processing the video.' : 'Getting the video ready to upload.';
}

/**
 * With a total of 0 there is no amount to tell yet, so the step's sentence is used.
 */
export const uploadWords = (step: UploadStep): string =>
  step.step === 'uploading' && step.total > 0
    ? `Uploading ${fileSize(step.sent)} of ${fileSize(step.total)}`
    : uploadStepSentence(step);

/** How the page of a project that syncs stands beside the project. */
export interface ShareLine {
  title: string;
  detail: string;
  action?: 'update';
  /** On a page that shows the storyboard and no video so far. */
  storyboard?: 'sync' | 'add-video';
}

export const changesCount = (changes: number) =>
  `${changes.toLocaleString('en-US')} ${changes === 1 ? 'change' : 'changes'}`;

/** By its day: "yesterday’s film", "the film from 12 Dec". */
function filmOf(exportedAt: Epoch, now: Epoch): string {
  const time = relativeTime(exportedAt, now);
  if (time === 'yesterday') return 'yesterday’s film';
  // A time such as "2 h ago" would not fit after "the film from", so minutes and hours share one
  // phrase.
  return /just now|min|h ago/.test(time) ? 'an earlier version' : `the film from ${time}`;
}

export function shareLine(toSend: number, { storyboard, version }: ReviewStatus, now = Date.now()): ShareLine {
  const page = version && sharePageState(version);
  const isBehind = page?.at === 'ready' || page?.at === 'export-first';
  const isBusy = page?.at === 'exporting' || page?.at === 'held' || page?.at === 'failed';
  const last = version?.last;
  // Has to come before the check below, where a storyboard page without a video could count as
  // behind and be told that it has no video yet.
  if (storyboard && !last && !isBusy) {
    return {
      title: 'Storyboard on your share page',
      detail:
        toSend > 0 ? 'Sync your changes to update the storyboard.' : "Add a video to the same link when you're ready.",
      action: 'update',
      storyboard: toSend > 0 ? 'sync' : 'add-video',
    };
  }
  // With 3 unsent changes and a video from yesterday this gives "Your share page is 3 changes
  // behind" and "People still see yesterday’s film". While an export runs, is held or has failed,
  // the line stays but offers no update.
  if (toSend > 0 || isBehind) {
    return {
      title: `Your share page is ${toSend > 0 ? `${changesCount(toSend)} ` : ''}behind`,
      detail: last ? `People still see ${filmOf(last.exportedAt, now)}` : 'There is no video on it yet',
      ...(!isBusy && { action: 'update' }),
    };
  }
  return {
    title: last ? `On your share page · ${relativeTime(last.exportedAt, now)}` : 'Shared',
    detail: 'Up to date',
  };
}
