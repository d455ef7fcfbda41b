import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { existsSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join, parse } from 'node:path';

import { ProjectHeld } from '../projectHolds.ts';
import type { FolderHolders } from './folderHolders.ts';

/** What is known of a folder that would not go; all but the first two only on Windows. The names are those of the reports. */
interface TrashFacts {
  cause: 'system' | 'other';
  /** `aborted`: it could not even be renamed. `failed`: the trash itself would not take it. */
  refusal?: 'aborted' | 'failed';
  code?: string | undefined;
  step?: string;
  read_only?: boolean;
  bad_name?: boolean;
  longest_path?: number;
  size_mb?: number;
  entries?: number;
  network?: boolean;
  /** Whether the folder's drive has a Recycle Bin at all. */
  bin?: boolean;
  holder?: 'none' | 'kept' | 'ended';
  holder_kind?: string | undefined;
}

export class TrashFailed extends Refusal {
  readonly facts: TrashFacts;
  /** Only deleting it for good would help, and the folder is the app's own. */
  forGood = false;

  constructor(sentence: string, facts: TrashFacts, cause?: unknown) {
    super(sentence, { cause });
    this.facts = facts;
  }
}

const mostEntries = 20_000;
/** Names that Windows keeps, and cannot handle. */
const badName = /[. ]$|^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;

/** Words a refusal of the system with what the person can do about it. */
export async function trashFailure(
  failure: unknown,
  folder: string,
  { platform, refusal, isOwn }: { platform: string; refusal: 'aborted' | 'failed'; isOwn: boolean },
): Promise<TrashFailed> {
  const { trashName } = platformWords(platform);
  const onWindows = platform === 'win32';
  const code = codeOf(failure) ?? codeOf((failure as Error | undefined)?.cause);
  const facts: TrashFacts = { cause: 'system', refusal, code, ...(onWindows && (await folderFacts(folder))) };
  if (onWindows && refusal === 'failed') facts.bin = existsSync(join(parse(folder).root, '$Recycle.Bin'));
  if (onWindows && isOwn && refusal === 'failed') {
    const sentence = `The ${trashName} can't take this project's folder${facts.network ? ' on a network drive' : ''}.`;
    return Object.assign(new TrashFailed(sentence, facts, failure), { forGood: true });
  }
  const sentence = `Couldn't move this project to the ${trashName}. ${adviceFor(facts, onWindows)}, then try again.`;
  return new TrashFailed(sentence, facts, failure);
}

export function tellHolder(failure: TrashFailed, { ended, kept }: FolderHolders): void {
  failure.facts.holder = ended ? 'ended' : kept ? 'kept' : 'none';
  failure.facts.holder_kind = kept?.kind;
  if (kept) failure.forGood = false;
  // A program names itself, and so may try to write the rest of the sentence.
  const name = (kept?.name ?? '')
    .replace(/[\p{Cc}\p{Cf}\s]+/gu, ' ')
    .trim()
    .slice(0, 60)
    .trimEnd();
  if (!name) return;
  const holder = name[0]!.toUpperCase() + name.slice(1);
  failure.message = `Couldn't move this project to the ${platformWords('win32').trashName}. ${holder} is still using its folder: close it, then try again.`;
}

/** For usage figures. */
export function causeOf(failure: unknown): object {
  if (failure instanceof TrashFailed) return failure.facts;
  return { cause: failure instanceof ProjectHeld ? 'held' : 'other' };
}

function adviceFor({ read_only, bad_name, code }: TrashFacts, onWindows: boolean): string {
  if (bad_name) return 'Rename the files in it whose names Windows cannot handle';
  if (read_only) return 'Take the read-only mark off its files';
  if (!onWindows && ['EACCES', 'EPERM', 'EROFS'].includes(code ?? '')) return 'Check that you may change its folder';
  return 'Close any program that is using its folder';
}

async function folderFacts(folder: string) {
  const facts = { read_only: false, bad_name: false, longest_path: folder.length, entries: 0 };
  let bytes = 0;
  async function visit(path: string) {
    for (const name of await readdir(path)) {
      if (facts.entries >= mostEntries) return;
      const entry = await lstat(join(path, name));
      facts.entries++;
      facts.bad_name ||= badName.test(name);
      facts.read_only ||= !entry.isSymbolicLink() && (entry.mode & 0o222) === 0;
      facts.longest_path = Math.max(facts.longest_path, join(path, name).length);
      if (entry.isDirectory()) await visit(join(path, name));
      else bytes += entry.size;
    }
  }
  await visit(folder).catch(() => {});
  return { ...facts, size_mb: Math.round(bytes / 1e6), network: folder.startsWith('\\\\') };
}
