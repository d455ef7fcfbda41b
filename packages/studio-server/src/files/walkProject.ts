import { readPlain } from '@vantora/system/files/readPlain.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentVersion, versionOfFile } from '@vantora/system/files/contentVersion.ts';
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isAlwaysIgnored, readIgnoreRules } from './ignoreRules.ts';

interface WalkOptions {
  /** Reads every file; else only pages are read, and others are told by time and size. */
  byContent?: boolean;
  followSymlinks?: boolean;
  /** Rules that cannot be read count as none. */
  lenientIgnore?: boolean;
}

/** A signature for each file that the person does not keep out. What cannot be read is left out. */
export async function walkProject(root: Folder, options: WalkOptions = {}): Promise<Map<ProjectPath, string>> {
  const { byContent = false, followSymlinks = false, lenientIgnore = false } = options;
  const isIgnored = await (lenientIgnore ? readIgnoreRules(root).catch(() => isAlwaysIgnored) : readIgnoreRules(root));
  const signatures = new Map<ProjectPath, string>();

  async function visit(path: ProjectPath, above: readonly Folder[]): Promise<void> {
    const file = join(root, path);
    const facts = await (followSymlinks || !path ? stat : lstat)(file);
    if (facts.isFile()) {
      const signature = path.endsWith('.html')
        ? pageSignature(await readPlain(file))
        : byContent
          ? await versionOfFile(file)
          : `${facts.mtimeMs}:${facts.size}`;
      signatures.set(path.normalize('NFC'), signature);
    }
    const folder = facts.isDirectory() && (await realpath(file));
    if (!folder || above.includes(folder)) return;
    const inner = (await readdir(folder)).map((name) => (path ? `${path}/${name}` : name));
    const taken = inner.filter((one) => !isIgnored(one.normalize('NFC')));
    await Promise.allSettled(taken.map((one) => visit(one, [...above, folder])));
  }
  await visit('', []);
  return signatures;
}

/** The ids that the app writes into pages change nothing that anybody sees. */
const pageSignature = (html: string) => contentVersion(html.replaceAll(/\sdata-vna-id="[^"]*"|\r(?=\n)/g, ''));
