import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import { retryWhileBusy } from '../files/retryWhileBusy.ts';
import { RunFailure, runFile } from '../process/runFile.ts';
import { FilmDownloadError, type UnpackProblem } from './packFailure.ts';

/** Written last: a folder without it was left by an unpacking that did not end. */
export const COMPLETE_MARKER = '.complete';

/** Replaces `target` with what a tar archive holds, in one step. `compression`: tar's letter for gzip or bzip2. */
export async function unpackSafely(
  archive: string,
  target: string,
  { name, compression, signal }: { name: string; compression: 'z' | 'j'; signal?: AbortSignal },
): Promise<void> {
  const tar = async (letters: string, ...more: string[]) => {
    const args = [`-${letters}${compression}f`, archive, ...more];
    const env = { ...process.env, LC_ALL: 'C', TAR_OPTIONS: '' };
    const { stdout } = await runFile('tar', args, { signal, env }).catch((failure: unknown) => {
      if (!(failure instanceof RunFailure)) throw failure;
      const problem = problemOf(failure);
      throw new FilmDownloadError(problem ? `unpack-${problem}` : 'unpack', name, { cause: failure });
    });
    return stdout.split(/\r?\n/).filter(Boolean);
  };
  const [names, entries] = await Promise.all([tar('t'), tar('tv')]);
  // A link may lead out, and what follows it be written through it: only files and folders pass.
  if (names.some(leavesFolder) || entries.some((line) => !/^[-d]/.test(line) || / link to /.test(line)))
    throw new FilmDownloadError('unsafe', name);

  const unfinished = `${target}.extracting`;
  try {
    await rm(unfinished, { recursive: true, force: true });
    await mkdir(unfinished, { recursive: true });
    await tar('x', '-C', unfinished, '--no-same-owner');
    await writeFile(join(unfinished, COMPLETE_MARKER), '');
    await rm(target, { recursive: true, force: true });
    await retryWhileBusy(() => rename(unfinished, target));
  } finally {
    await rm(unfinished, { recursive: true, force: true });
  }
}

const leavesFolder = (name: string) => /^([/\\]|[a-z]:)/i.test(name) || name.split(/[/\\]/).includes('..');

/** Nothing where the archive itself is at fault. */
function problemOf({ reason, stderr }: RunFailure): UnpackProblem | undefined {
  if (reason === 'missing' || reason === 'blocked' || /Cannot exec|Can't launch/i.test(stderr)) return 'tar-missing';
  if (/No space left|quota exceeded/i.test(stderr)) return 'space';
  if (/Permission denied|Read-only file system/i.test(stderr)) return 'access';
  const damaged =
    /not in gzip format|not a bzip2|unexpected (EOF|end)|not look like a tar|damaged|truncated|corrupt|unrecognized archive|crc error/i;
  return damaged.test(stderr) ? undefined : 'other';
}
