/*
 * Tells what lies at one path now, as a digest and size with a mark for noticing later changes.
 * The mark is taken before the content is looked at, so a write in between leaves an outdated mark
 * rather than hiding the change.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { factsOf } from '@vantora/studio-server/files/fileFacts.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { CurrentEntry } from './captureRequest.ts';
import { digestOf } from './digestFiles.ts';
import type { Digests } from './digestRecord.ts';
import { readEntry } from './entryReader.ts';

/**
 * Of the entry itself, and of the file that it leads to where it is a link. A second name, as the history gives to footage,
 * is no change.
 */
export async function markOf(file: string): Promise<string> {
  const facts = [await unlessMissing(lstat(file, { bigint: true })), await unlessMissing(stat(file, { bigint: true }))];
  return facts.map((one) => one && [one.dev, one.ino, one.size, one.mtimeNs].join(':')).join(' ');
}

/**
 * Two missing results joined by a space. A broken link still has facts of its own, so its mark
 * differs and it is answered as `other`.
 */
const nothing = ' ';
const other = { sha256: '', size: -1 };

export async function currentEntry(root: Folder, path: ProjectPath, digests: Digests): Promise<CurrentEntry> {
  const mark = await markOf(join(root, path));
  if (mark === nothing) return { entry: null, mark };
  const found = readEntry(root, path);
  if (found.at === 'out') return { entry: other, mark };
  const { real, stat: facts } = found;
  const known = digests.byPath.get(path);
  const isKnown = known !== undefined && known.key !== 0 && known.key === factsOf(path, facts).key;
  // A digest read here is not added to `digests`. A file that changed or could not be read also
  // ends as `other`.
  const digest = isKnown ? known : await digestOf({ path, real, size: facts.size, stat: facts });
  return { entry: typeof digest === 'string' ? other : { sha256: digest.sha256, size: facts.size }, mark };
}
