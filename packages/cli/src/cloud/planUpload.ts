/*
 * Works out which files of a project go to the cloud and which named ones do not. The upload list
 * comes from the folder listing alone; the pages are then followed from the entry only to explain
 * gaps. A named file that is not on the list ends up in leftOut with its reasons, or in missing.
 */
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { CloudUpload } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { isRecorded, listFiles } from '@vantora/studio-server/files/projectFiles.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

const LIMIT_BYTES = 500e6;

/**
 * '..' does not count as hidden: '../clips/a.mp4' passes, '../.cache/a.mp4' does not.
 */
const isHidden = (path: string) => path.split(/[/\\]/).some((name) => name.startsWith('.') && name !== '..');
const isOfFilms = (path: string) =>
  isMedia(path) || /\.(html?|css|m?js|json|svg|woff2?|[ot]tf|cube|lottie)$/i.test(path);

/**
 * What the cloud gets of a project: its own files of the kinds that films are made of. Nothing that is hidden, and nothing
 * that a link reaches outside it, ever leaves the computer. `isReceived`: the project came from somebody else.
 */
export async function planUpload(
  folder: string,
  entry: string,
  isReceived: boolean,
): Promise<CloudUpload & { files: string[] }> {
  const own = (await listFiles(folder, (path) => isRecorded(path) && !isHidden(path))).filter(({ path }) =>
    isOfFilms(path),
  );
  const files = own.map(({ path }) => path);
  // Resolved like the files below, so that a link in the folder's own path does not make them look
  // outside.
  const root = await realpath(folder);
  const leftOut: CloudUpload['leftOut'] = [];
  const missing = new Set<string>();
  const pages = new Set([entry]);
  // A set also visits what is added during the loop, and each page once, so scenes that name each
  // other come to an end.
  for (const page of pages) {
    if (!files.includes(page)) {
      missing.add(page);
      continue;
    }
    const html = String(await readInside(folder, page));
    for (const { path, kind } of filesNamedIn(html, page, (file) => files.includes(file))) {
      if (kind === 'scene') pages.add(path);
      if (kind === 'scene' || files.includes(path) || leftOut.some((one) => one.path === path)) continue;
      const real = await unlessMissing(realpath(join(root, path)));
      const way = real && relative(root, real);
      // One file can have several reasons: '../.cache/notes.txt' in a received project gets all
      // three.
      const reasons = [
        way && isHidden(way) && ('blocklisted' as const),
        way?.startsWith(`..${sep}`) && isReceived && ('received' as const),
        way && !isOfFilms(way) && ('file_type' as const),
      ].flatMap((reason) => (reason ? [{ path, reason }] : []));
      if (reasons.length === 0) missing.add(path);
      leftOut.push(...reasons);
    }
  }
  const sizeBytes = own.reduce((sum, { size }) => sum + size, 0);
  // Exactly 500,000,000 bytes is not yet too big.
  return { files, leftOut, missing: [...missing], tooBig: sizeBytes > LIMIT_BYTES, sizeBytes, limitBytes: LIMIT_BYTES };
}
