import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, readdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';

import { type ToolNames, markMissingTools } from './markMissingTools.ts';

const format = 1;

/**
 * The app's own skills, as a plugin folder that agents load: `skills/NAME/SKILL.md`. There is one copy for each set of
 * tools that a run can have, in which the texts say which of the tools they name it lacks. A copy never changes once it
 * can be seen, and its place follows from its contents, so the command line of an agent stays the same.
 */
export function createGuideCopies({ source, target }: { source: Folder; target: Folder }) {
  const copies = new Map<string, Promise<Folder>>();
  let reading: ReturnType<typeof readGuides> | undefined;

  /** Copies of earlier versions: no agent of an earlier start is left that could read them. */
  async function removeOthers(version: string) {
    const names = (await unlessMissing(readdir(target), [])).filter((name) => !name.startsWith(version));
    await Promise.all(names.map((name) => rm(join(target, name), { recursive: true, force: true })));
  }

  async function readGuides() {
    const names = await readdir(source, { recursive: true, withFileTypes: true });
    const paths = names.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
    const files = await Promise.all(
      paths.toSorted().map(async (path) => ({ path: path.slice(source.length + 1), content: await readFile(path) })),
    );
    const facts = files.map(({ content, path }) => [path.replaceAll(sep, '/'), contentHash(content)]);
    const version = contentHash(JSON.stringify([format, facts])).slice(0, 16);
    await removeOthers(version);
    return { files, version };
  }

  async function make(tools: ToolNames | undefined): Promise<Folder> {
    const { files, version } = await (reading ??= readGuides());
    const key = tools ? contentHash(JSON.stringify([tools.offered, tools.known])).slice(0, 8) : 'all';
    const folder = join(target, `${version}-${key}`, 'vantora');
    if (await unlessMissing(stat(folder))) return folder;
    const stage = join(target, `${version}-stage-${randomUUID()}`);
    try {
      await Promise.all(
        files.map(async ({ content, path }) => {
          const place = join(stage, 'vantora', 'skills', path);
          await mkdir(dirname(place), { recursive: true });
          const isText = tools && path.endsWith('.md');
          await writeFile(place, isText ? markMissingTools(content.toString('utf8'), tools) : content);
        }),
      );
      const plugin = { name: 'vantora', version: '1.0.0', description: "Vantora Desktop's own guides." };
      await mkdir(join(stage, 'vantora', '.claude-plugin'));
      await writeFile(join(stage, 'vantora', '.claude-plugin', 'plugin.json'), jsonText(plugin));
      await rename(stage, dirname(folder)).catch((failure: unknown) => {
        if (!['EEXIST', 'ENOTEMPTY', 'EPERM'].includes(codeOf(failure) ?? '')) throw failure; // another one was faster
      });
    } finally {
      await rm(stage, { recursive: true, force: true });
    }
    return folder;
  }

  return {
    /** The plugin folder for a run with these tools; nothing: they are not known, and the texts stay as they are. */
    folderFor(tools?: ToolNames): Promise<Folder> {
      const sorted = tools && { offered: tools.offered.toSorted(), known: tools.known.toSorted() };
      const key = JSON.stringify(sorted ?? null);
      const known = copies.get(key);
      if (known) return known;
      const making = make(sorted);
      copies.set(key, making);
      making.catch(() => {
        copies.delete(key);
        reading = undefined;
      });
      return making;
    },
  };
}

export type GuideCopies = ReturnType<typeof createGuideCopies>;
