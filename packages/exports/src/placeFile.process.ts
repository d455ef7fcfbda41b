/** Saves a film where a disk may hang: this process can be ended, a file operation cannot. */
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { constants, rmSync } from 'node:fs';
import { copyFile, link, rm, stat, writeFile } from 'node:fs/promises';
import type { PlaceOperation } from './placeExport.ts';

export interface PlaceRequest {
  operation: PlaceOperation;
  from: string;
  to: string;
}
/** `moved`: bytes that have arrived so far. */
export type PlaceAnswer = { done: true } | { moved: number } | { code: string; message: string };

const answer = (message: PlaceAnswer) => void process.send?.(message);

/**
 * Set only while `copy` runs through `replaceWhole`; link and probe leave it undefined, so they
 * report no progress and leave SIGTERM nothing to remove.
 */
let part: string | undefined;
process.on('SIGTERM', () => {
  // Synchronous, because the exit on the next line would cut off a removal still under way.
  if (part) rmSync(part, { force: true });
  process.exit(1);
});

process.on('message', ({ operation, from, to }: PlaceRequest) => {
  const copy = (temporary: string) => {
    part = temporary;
    // Clones the file where the file system can share its blocks, and falls back to a plain copy
    // elsewhere.
    return copyFile(from, temporary, constants.COPYFILE_FICLONE);
  };
  const tell = async () => {
    // A temporary file that does not exist yet, or is already renamed, fails here and sends
    // nothing.
    const facts = part && (await stat(part).catch(() => undefined));
    if (facts) answer({ moved: facts.size });
  };
  const watch = setInterval(() => void tell(), 1000);
  const operations = {
    link: () => link(from, to),
    copy: () => replaceWhole(to, copy, { exclusive: true }),
    // `wx` fails when `to` exists, so the removal can only hit the empty file made here.
    probe: () => writeFile(to, '', { flag: 'wx' }).then(() => rm(to)),
  };
  operations[operation]()
    .then(
      () => answer({ done: true }),
      (failure: Error) => answer({ code: codeOf(failure) ?? 'EIO', message: failure.message }),
    )
    .finally(() => clearInterval(watch));
});
