/*
 * Measures what an install needs and what the disk has free, and hands both on in a new
 * `disk_full` failure with the first one as its cause. If statfs or du fails, the caller gets the
 * first failure back, so measuring never hides it.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { UpdateFailure, updateFailureCode } from '../updateFailure.ts';

const answersWithinMs = 60_000;

/** A failure for want of room learns how much room the install would have taken; any other stays as it is. */
export async function withSpace(
  failure: unknown,
  { bytes, dest, run = runFile }: { bytes: number; dest: string; run?: typeof runFile },
): Promise<unknown> {
  if (!(failure instanceof Error) || updateFailureCode(failure) !== 'disk_full') return failure;
  if (failure instanceof UpdateFailure && failure.space) return failure;
  try {
    const [{ bavail, bsize }, { stdout }] = await Promise.all([
      statfs(dirname(dest)),
      run('/usr/bin/du', ['-sk', dest], { timeoutMs: answersWithinMs }),
    ]);
    // `du` prints the size before the path, and parseInt stops there. Empty output gives NaN,
    // which fails the next test as zero does.
    const kilobytes = Number.parseInt(stdout, 10);
    if (!(kilobytes > 0)) return failure;
    const space = { need: bytes + kilobytes * 1024, free: bavail * bsize };
    return new UpdateFailure('disk_full', failure.message, { cause: failure, space });
  } catch {
    return failure;
  }
}
