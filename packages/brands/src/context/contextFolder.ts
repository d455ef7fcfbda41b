/*
 * Lays out a kit's context files as real files on disk, for agents to read by path. A call picks a
 * name for each file, warms the cache for copies of them, and derives a folder path from the kit's
 * revision; if that folder is absent it is built under a hidden temporary name and renamed into
 * place. Two maps are shared by all calls of one instance: the folders asked for lately, which
 * pruning must spare, and the builds now under way, which later callers join. Pruning follows each
 * build.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type KitFileCache, kitFolderName } from '../files/kitFileCache.ts';
import { contextNames, RULES_FILE } from './contextNames.ts';
import { contextFiles } from './kitFiles.ts';
import { isPdf, textForPdf } from './pdfTexts.ts';

const newestKept = 3;
const heldMs = 10 * 60_000;
const partsMs = 86_400_000;

export interface KitContext {
  /** Nothing when no file of it is here. */
  folder?: string;
  names: string[];
  missing: { name: string; why?: string }[];
}

interface ContextParts {
  /** Holds a folder for each kit. */
  root: string;
  cache: Pick<KitFileCache, 'warm' | 'why'>;
  /** Folders that agents at work may read. */
  held: () => readonly string[];
  now?: () => number;
}

/**
 * The files that tell agents of a brand, in a folder for each revision of a kit: a run reads what was there when it was
 * sent. A file that cannot be had is named, and keeps none of the others back.
 */
export function createContextFolders({ cache, held, now = Date.now, root }: ContextParts) {
  const asked = new Map<string, number>();
  const making = new Map<string, Promise<void>>();

  async function make(folder: string, files: readonly { from: string; name: string }[], rules: readonly string[]) {
    // Built beside its final place, so the rename stays within one parent folder and nobody can
    // see a half-filled revision under its real name.
    const part = join(dirname(folder), `.${randomUUID()}.part`);
    try {
      await mkdir(part, { recursive: true });
      for (const { from, name } of files) {
        await mkdir(dirname(join(part, name)), { recursive: true });
        await copyFile(from, join(part, name));
        if (isPdf(name)) await writeFile(join(part, `${name}.txt`), await textForPdf(from));
      }
      if (rules.length) await writeFile(join(part, RULES_FILE), `${rules.map((rule) => `- ${rule}`).join('\n')}\n`);
      await rename(part, folder);
    } catch (failure) {
      // Another copy of the app may have been faster.
      if (!['ENOTEMPTY', 'EEXIST', 'EPERM'].includes(codeOf(failure) ?? '') || !(await exists(folder))) throw failure;
    } finally {
      // After a successful rename nothing is left at this path, and `force` makes that no error;
      // after a failure it clears the half-built copy.
      await rm(part, { recursive: true, force: true });
    }
    await prune(dirname(folder));
  }

  async function prune(home: string): Promise<void> {
    for (const [folder, at] of asked) if (now() - at > heldMs) asked.delete(folder);
    // Compared as plain strings with paths joined from `home`, so `held` must give its folders in
    // the same form as `folderFor` returns them.
    const kept = new Set([...held(), ...asked.keys()]);
    const entries = await readdir(home);
    const revisions = entries
      .filter((name) => /^\d+(?:-\d+)?$/.test(name))
      .toSorted((a, b) => Number.parseInt(b, 10) - Number.parseInt(a, 10));
    const old = revisions.slice(newestKept);
    for (const name of entries.filter((one) => one.endsWith('.part'))) {
      // A part that vanished since the listing counts as modified now, so it is not old enough to
      // remove.
      const { mtimeMs = now() } = (await unlessMissing(stat(join(home, name)))) ?? {};
      if (now() - mtimeMs > partsMs) old.push(name);
    }
    for (const name of old)
      if (!kept.has(join(home, name))) await rm(join(home, name), { recursive: true, force: true });
  }

  return async function folderFor(kit: BrandKit): Promise<KitContext> {
    const { brand_kit_id: id, doc, revision = 0 } = kit;
    const files = contextFiles(kit);
    const rules = (doc?.rules ?? []).map(({ statement }) => statement);
    if (!files.length) return { names: [], missing: [] };
    const places = contextNames(
      files.map(({ name }) => name),
      isPdf,
    );
    // Copies come back in the order of the files, and an empty place marks one that could not be
    // had; the indexes below rely on this.
    const copies = await cache.warm(
      id,
      files.map(({ path }) => ({ reference: path })),
    );
    const here = copies.flatMap((from, at) => (from ? [{ from, name: places[at]! }] : []));
    const missing = files.flatMap(({ name, path }, at) => (copies[at] ? [] : [{ name, why: cache.why(path) }]));
    if (!here.length) return { names: [], missing };
    // With 2 of 3 files here, revision 7 lies in `7-2`; once the third arrives, the next call
    // builds `7` instead of reusing the incomplete folder.
    const folder = join(root, kitFolderName(id), missing.length ? `${revision}-${here.length}` : String(revision));
    // Noted before the first wait that follows, so that a prune after another build of this kit
    // cannot remove the folder while it is being checked or handed out.
    asked.set(folder, now());
    if (!(await exists(folder))) {
      const made = making.get(folder) ?? make(folder, here, rules).finally(() => making.delete(folder));
      making.set(folder, made);
      await made;
    }
    return { folder, names: [...here.map(({ name }) => name), ...(rules.length ? [RULES_FILE] : [])], missing };
  };
}

export type ContextFolders = ReturnType<typeof createContextFolders>;

const exists = async (folder: string) => (await unlessMissing(stat(folder))) !== undefined;
