import { setTimeout as wait } from 'node:timers/promises';

/** What Windows answers while a virus scanner, an indexer or a sync program holds a file. */
const busyCodes = ['EPERM', 'EBUSY', 'EACCES', 'UNKNOWN'];
const retries = process.platform === 'win32' ? 20 : 3;

/** Runs a file operation again while another program holds the file: for at most 1.7 s on Windows. */
export async function retryWhileBusy<Result>(operation: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
  for (let retry = 1; ; retry++) {
    try {
      return await operation();
    } catch (failure) {
      if (retry > retries || !heldByAnotherProgram(failure)) throw failure;
      await wait(8 * retry, undefined, { signal });
    }
  }
}

export function heldByAnotherProgram(failure: unknown): boolean {
  return busyCodes.includes(codeOf(failure) ?? '');
}

/** The system's word for a failed file operation, such as `ENOENT`. */
export function codeOf(failure: unknown): string | undefined {
  const code = (failure as { code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : undefined;
}

/** `nothing` where the file or folder is not there; any other failure goes on. */
export async function unlessMissing<Result, Nothing = undefined>(reading: Promise<Result>, nothing?: Nothing) {
  try {
    return await reading;
  } catch (failure) {
    if (codeOf(failure) === 'ENOENT' || codeOf(failure) === 'ENOTDIR') return nothing as Nothing;
    throw failure;
  }
}

/**
 * `nothing` also where the content makes no sense. What could not be read just now is another matter: whoever takes that
 * for nothing writes the loss down with the next change.
 */
export async function unlessDamaged<Result, Nothing>(reading: Promise<Result>, nothing: Nothing) {
  try {
    return await unlessMissing(reading, nothing);
  } catch (failure) {
    if (codeOf(failure) === undefined) return nothing;
    throw failure;
  }
}
