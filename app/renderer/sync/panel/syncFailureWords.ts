/*
 * Turns a sync failure into what went wrong, what to do next and which kind of retry fits.
 * syncFailureWords chooses by the reason and hands trouble with the project's files to
 * captureWords, which tells the first problem and counts the rest. syncTrouble joins the same
 * parts into a single line for other places, so the texts must read well both apart and joined by
 * spaces.
 */
import type { CaptureProblem, SyncFailure, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { systemWords } from '../../frame/platform.ts';
import { digits } from '../syncWords.ts';

/** What went wrong with a send or a get, and the way on. `marked` stands out in the middle of the sentence. */
export interface SyncFailureWords {
  /**
   * With a file, `what` goes on from its name, as in “clip.mov can’t be read.” Without one, `what`
   * has to be a whole sentence.
   */
  file?: string | undefined;
  what: string;
  /**
   * Put together, before, text and after give exactly `what`, so either can be shown. Keep the two
   * in step when rewording.
   */
  marked?: { as: 'code' | 'name'; before: string; text: string; after: string };
  next: string;
  retry: 'start' | 'check' | 'send';
}

const here = `this ${systemWords.computer}`;
const safe = `Your work is safe on ${here}.`;
const unstorable = 'in its name, which can’t sync because Windows can’t store it.';

/**
 * The Record type makes the compiler ask for an entry when a problem is added. Most texts go on
 * from a file name; no-entrypoint is a sentence of its own, and the empty one for misplaced is
 * never shown, as captureWords builds that sentence itself.
 */
const problems: Record<CaptureProblem['problem'], { what: string; next: string }> = {
  'invalid-name': {
    what: 'has a name that can’t sync, because not every computer can store it.',
    next: 'Rename it, then try again.',
  },
  unreadable: { what: 'can’t be read.', next: `Check that it opens on ${here}, then try again.` },
  changed: {
    what: 'was being changed while it was read.',
    next: 'Wait until nothing writes to it any more, then try again.',
  },
  symlink: {
    what: 'is only a link to a file somewhere else.',
    next: 'Put the file itself into the project, then try again.',
  },
  misplaced: { what: '', next: 'Move the project there, then try again.' },
  'no-entrypoint': {
    what: 'This project has no index.html, with which its film begins.',
    next: 'Put it back, then try again.',
  },
};
const tooLong = {
  what: `lies so deep in folders that its path is too long for ${here}.`,
  next: 'Shorten its name or that of a folder around it, then try again.',
};

export function syncFailureWords(failure: SyncFailure): SyncFailureWords {
  switch (failure.reason) {
    case 'capture':
      return captureWords(failure.problems);
    case 'server':
      return {
        what: `Zentrik couldn’t answer${coded(failure.code)}. ${safe}`,
        next: 'Try again in a moment.',
        retry: 'check',
      };
    case 'rate-limited':
      return {
        what: `Zentrik asked Vantora to slow down. ${safe}`,
        next: `Try again ${waitWords(failure.retryAfterMs)}.`,
        retry: 'check',
      };
    case 'upload-failed':
      return {
        what: `The upload didn’t finish${coded(failure.code)}. ${safe}`,
        next: 'Try again to send it.',
        retry: 'send',
      };
    case 'upload-expired':
      return {
        what: `The upload took too long and Zentrik let it go. ${safe}`,
        next: 'Try again to send a fresh copy.',
        retry: 'send',
      };
  }
}

/** Why a project could not be sent or got, in a line, for where its sync panel is not in view. */
export function syncTrouble(status: SyncStatus): string | undefined {
  if (status.at === 'offline') return 'You’re offline. Try again once you’re back.';
  if (status.at !== 'failed') return undefined;
  const { file, next, what } = syncFailureWords(status.failure);
  // Leaves out a missing file, so the line doesn't begin with a stray space.
  return [file, what, next].filter(Boolean).join(' ');
}

/**
 * Brings its own leading space, so the sentence closes up when there is no code.
 */
const coded = (code: string | null) => (code ? ` (${code})` : '');

function waitWords(milliseconds: number | null): string {
  // Zero is treated like null, so nobody reads “in 0 s”.
  if (!milliseconds) return 'in a moment';
  // Rounded up, so that nobody is told to come back too early: 1200 ms gives 2 s. Up to 90 s stays
  // in seconds, and 91 s becomes 2 min.
  const seconds = Math.ceil(milliseconds / 1000);
  if (seconds <= 90) return `in ${seconds} s`;
  return `in ${Math.ceil(seconds / 60)} min`;
}

/** The first problem is told; the others only count. */
function captureWords([first, ...others]: CaptureProblem[]): SyncFailureWords {
  // An empty list has no problem to tell, but still gives a full answer.
  if (!first) return { what: safe, next: 'Try again.', retry: 'start' };
  const more =
    others.length === 0
      ? ''
      : ` ${digits(others.length)} more ${others.length === 1 ? 'file has' : 'files have'} a problem too.`;
  const { character, code, path, problem, workspace } = first;
  const end = `${more} ${safe}`;
  // Tested before the problem itself, because the code names the cause more closely. It also asks
  // for a check as the retry, where the other file problems ask for a start.
  if (code === 'local_path_too_long' || code === 'local_segment_too_long')
    return { file: path, what: tooLong.what + end, next: tooLong.next, retry: 'check' };
  const { next, what } = problems[problem];
  // The character replaces the table's `what`, but the advice in `next` still comes from the
  // table.
  if (character) {
    const marked = { as: 'code', before: 'has ', text: character, after: ` ${unstorable}${end}` } as const;
    return { file: path, what: `has ${character} ${unstorable}${end}`, marked, next, retry: 'start' };
  }
  // This is about the whole project, so it names no file and leaves out the count of other
  // problems.
  if (problem === 'misplaced') {
    const [before, after] = ['This project syncs with ', `, and lies outside that workspace’s folder. ${safe}`];
    const name = workspace ?? 'another workspace';
    return { what: before + name + after, marked: { as: 'name', before, text: name, after }, next, retry: 'start' };
  }
  // For no-entrypoint the path is left out, because the sentence already names index.html.
  return { file: problem === 'no-entrypoint' ? undefined : path, what: what + end, next, retry: 'start' };
}
