/*
 * Gives the ways in which a pack can fail to arrive one error type, whose sentence and `film-`
 * reason both follow from a single problem word. Code that knows its problem throws the error
 * directly, while `asLocalFailure` finds the word from the error code of a failed file call and
 * hands back what it can't place.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { codeOf } from '../files/retryWhileBusy.ts';

export type UnpackProblem = 'tar-missing' | 'space' | 'access' | 'other';
type PackProblem =
  | 'space'
  | 'access'
  | 'local'
  | 'http'
  | 'missing'
  | 'oversize'
  | 'size'
  | 'hash'
  | 'unsafe'
  | 'unpack'
  | `unpack-${UnpackProblem}`
  | 'offline';

/** Why a pack is not there: a sentence that can be shown as it is, and a word for reports. */
export class FilmDownloadError extends Refusal {
  readonly reason: `film-${PackProblem}`;

  /** `name` as a sentence calls the pack; `status` is the server's, where it answered. */
  constructor(problem: PackProblem, name: string, { status, cause }: { status?: number; cause?: unknown } = {}) {
    super(sentenceOf(problem, name, status), { cause });
    this.reason = `film-${problem}`;
  }
}

/**
 * There is no default: under strict type checks, a new problem without a sentence here doesn't
 * compile. The sentences for `http` and `missing` print `status`, so it has to be given with these
 * two.
 */
function sentenceOf(problem: PackProblem, name: string, status: number | undefined): string {
  switch (problem) {
    case 'space':
    case 'unpack-space':
      return `There isn't enough room on this disk for ${name}. Free up space, then try again.`;
    case 'access':
    case 'unpack-access':
      return `Couldn't save ${name}: Vantora can't write to its folder. Check that folder's permissions, then try again.`;
    case 'local':
      return `Couldn't save ${name} on this computer.`;
    case 'http':
      return `Couldn't download ${name} right now (the server answered ${status}). Try again later.`;
    case 'missing':
      return `${capitalised(name)} isn't available to download yet (the server answered ${status}). Try again later.`;
    case 'oversize':
      return `The download of ${name} is larger than this version of Vantora expects. Update Vantora, then try again.`;
    case 'size':
    case 'hash':
      return `The download of ${name} was damaged. Try again.`;
    case 'unsafe':
    case 'unpack':
      return `The archive of ${name} is damaged, so nothing of it was unpacked. Try again later.`;
    case 'unpack-tar-missing':
      return `Couldn't unpack ${name}: the program tar is missing from this computer or may not be started.`;
    case 'unpack-other':
      return `Couldn't unpack ${name} on this computer.`;
    case 'offline':
      return `The download of ${name} stopped. Check your internet connection and try again.`;
  }
}

export const capitalised = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

/** A failure of this computer's files in words; any other as it is. */
export function asLocalFailure(failure: unknown, name: string): unknown {
  // Anything can be thrown, null included, and taking fields from null would throw in turn.
  const { path, syscall } = (failure ?? {}) as NodeJS.ErrnoException;
  // An error that already has its reason keeps it. A program that couldn't be started has a
  // `syscall` like `spawn tar` and may come with EACCES, which would otherwise be told as a folder
  // that can't be written.
  if (failure instanceof FilmDownloadError || syscall?.startsWith('spawn')) return failure;
  const code = codeOf(failure) ?? '';
  if (['ENOSPC', 'EDQUOT'].includes(code)) return new FilmDownloadError('space', name, { cause: failure });
  if (['EROFS', 'EACCES', 'EPERM'].includes(code)) return new FilmDownloadError('access', name, { cause: failure });
  // Node names the `path` in errors of file calls that were given one, so an ENOENT from `stat` is
  // local. The three codes catch failures that have none, such as a read from an open file.
  const isLocal = path !== undefined || ['EIO', 'EMFILE', 'ENFILE'].includes(code);
  return isLocal ? new FilmDownloadError('local', name, { cause: failure }) : failure;
}
