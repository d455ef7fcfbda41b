import type { PluginRecord } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readFile, readdir, rm, stat } from 'node:fs/promises';
import { basename, join, sep } from 'node:path';

import { type ToolNames, markMissingTools, withHostNames } from './markMissingTools.ts';
import { filesOf, recordFile } from './pluginFolder.ts';
import { skillFileName, writeFolder } from './skillFile.ts';

const format = 2;

/** Every run has this plugin; its skills must be there. */
export const studioPlugin = 'vantora';
export const planningPlugin = 'vantora-planning';
const studioSkills = ['vantora-core', 'vantora-studio', 'media-use'];

/** The other skills are a plugin each, which a run gets when that one is on. */
export type SkillGroup = 'formats' | 'workflows' | 'plugins-built-in';

/** Where a file of the app's skills lies in a copy: `[GROUP/]PLUGIN/skills/NAME/…`. */
function placesOf(path: string): string[] {
  const record = /^plugins\/([^/]+)\.plugin\.json$/.exec(path)?.[1];
  if (record) return [`plugins-built-in/${record}/${recordFile}`];
  const [, group, name, rest] =
    /^(planning|workflows|plugins|vantora-studio\/formats)\/([^/]+)\/(.+)$/.exec(path) ?? [];
  const inStudio = `${studioPlugin}/skills/${path}`;
  if (!group) return [inStudio];
  if (group === 'planning') return [`${planningPlugin}/skills/${name}/${rest}`];
  const own = `${name}/skills/${name}/${rest}`;
  if (group === 'vantora-studio/formats') return [inStudio, `formats/${own}`];
  return [`${group === 'plugins' ? 'plugins-built-in' : group}/${own}`];
}

interface CopyFor {
  /** Nothing: they are not known, and the texts stay as they are. */
  tools?: ToolNames;
  hostNames?: Record<string, string>;
}

function adjusted(path: string, text: string, { hostNames = {}, tools }: CopyFor): string {
  return withHostNames(tools && /\.(?:md|txt)$/i.test(path) ? markMissingTools(text, tools) : text, hostNames);
}

/**
 * The app's own skills, as plugin folders that agents load. There is one copy for each set of tools that a run can
 * have, in which the texts say which of the tools they name it lacks. A copy never changes once it can be seen, and its
 * place follows from its contents, so the command line of an agent stays the same.
 */
export function createGuideCopies({ source, target }: { source: Folder; target: Folder }) {
  const copies = new Map<string, Promise<Folder>>();
  const madeFor = new Map<Folder, CopyFor>();
  const keptFor = new Map<Folder, [PluginRecord, CopyFor]>();
  let reading: ReturnType<typeof readGuides> | undefined;

  /** Copies of earlier versions: no agent of an earlier start is left that could read them. */
  async function removeOthers(version: string) {
    const names = (await unlessMissing(readdir(target), [])).filter((name) => !name.startsWith(version));
    await Promise.all(names.map((name) => rm(join(target, name), { recursive: true, force: true })));
  }

  async function readGuides() {
    const entries = await readdir(source, { recursive: true, withFileTypes: true });
    const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
    const files = await Promise.all(
      paths.toSorted().map(async (file) => ({
        path: file.slice(source.length + 1).replaceAll(sep, '/'),
        content: await readFile(file),
      })),
    );
    const missing = studioSkills.find((name) => !files.some(({ path }) => path === `${name}/${skillFileName}`));
    if (missing) throw new Error(`the studio skill ${missing} was not copied`);
    const version = contentHash(
      JSON.stringify([format, files.map(({ content, path }) => [path, contentHash(content)])]),
    ).slice(0, 16);
    await removeOthers(version);
    return { files, version };
  }

  async function make(key: string, wanted: CopyFor): Promise<Folder> {
    const { files, version } = await (reading ??= readGuides());
    const folder = join(target, `${version}-${key}`);
    if (await unlessMissing(stat(folder))) return folder;
    const written = new Map<string, Buffer | string>();
    for (const { content, path } of files) {
      const told = content.includes(0) ? content : adjusted(path, content.toString(), wanted);
      for (const place of placesOf(path)) {
        written.set(place, told);
        const [plugin] = place.includes('/skills/') ? place.split('/skills/') : [];
        const facts = plugin && {
          name: basename(plugin),
          version: '1.0.0',
          description: "Vantora Desktop's own guides.",
        };
        if (facts) written.set(`${plugin}/.claude-plugin/plugin.json`, jsonText(facts));
      }
    }
    await writeFolder(folder, written);
    return folder;
  }

  /** The folder that holds the plugin folders. */
  async function copyFor(wanted: CopyFor = {}): Promise<Folder> {
    const { hostNames = {}, tools } = wanted;
    const facts = [
      tools?.offered.toSorted(),
      tools?.known.toSorted(),
      Object.entries(hostNames).toSorted(([a], [b]) => a.localeCompare(b)),
    ];
    const key = contentHash(JSON.stringify(facts)).slice(0, 8);
    const making = copies.get(key) ?? make(key, wanted);
    copies.set(key, making);
    const folder = await making.catch((failure: unknown) => {
      copies.delete(key);
      reading = undefined;
      throw failure;
    });
    madeFor.set(folder, wanted);
    return folder;
  }

  /** A plugin that the person kept, as runs get it: no agent has the person's own folder of it. */
  async function copyKept(record: PluginRecord, wanted: CopyFor): Promise<Folder> {
    const { version } = await (reading ??= readGuides());
    const files = Object.entries(filesOf(record)).map(([path, text]) => [path, adjusted(path, text, wanted)] as const);
    const folder = join(target, `${version}-kept-${contentHash(JSON.stringify(files)).slice(0, 16)}`, record.id);
    if (!(await unlessMissing(stat(folder)))) await writeFolder(folder, files);
    keptFor.set(folder, [record, wanted]);
    return folder;
  }

  return {
    copyFor,
    copyKept,
    /** The same plugin with the tools named as a launcher does. */
    async renamed(plugin: Folder, hostNames: Record<string, string>): Promise<Folder> {
      const kept = keptFor.get(plugin);
      if (kept) return copyKept(kept[0], { ...kept[1], hostNames });
      const [folder, wanted] = [...madeFor].find(([copy]) => plugin.startsWith(copy + sep)) ?? [];
      return folder ? join(await copyFor({ ...wanted, hostNames }), plugin.slice(folder.length)) : plugin;
    },
  };
}

export type GuideCopies = ReturnType<typeof createGuideCopies>;
