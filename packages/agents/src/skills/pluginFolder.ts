/*
 * Derives the files of a plugin folder from its record, and reads such a folder back only while it
 * still matches. The reading side runs the same derivation on the record that it finds and
 * compares the result with the disk. So a change to any generated text makes folders written
 * before it read as undefined.
 */
import type { PluginRecord } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { readFile, readdir } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { z } from 'zod';

import { skillFileName } from './skillFile.ts';

export const recordFile = 'vantora-plugin.json';

/**
 * The id becomes a folder name, so its pattern lets through no dot, slash or capital: `big-chart`
 * passes, `Big/chart` fails. A name of spaces alone fails, because the trim runs before the length
 * check.
 */
const recordOf: z.ZodType<PluginRecord> = z.object({
  schema: z.literal(1),
  id: z
    .string()
    .max(64)
    .regex(/^[a-z0-9]+(?:-[a-z0-9]+)*$/),
  name: z
    .string()
    .max(80)
    .regex(/^[^\r\n]*$/)
    .trim()
    .min(1),
  source: z.enum(['kept', 'vantora']),
  createdAt: z
    .string()
    .max(40)
    .refine((text) => !Number.isNaN(Date.parse(text))),
  opens: z.array(z.string().regex(/^\.[a-z0-9]+$/)).max(10),
  access: z.object({
    project: z.enum(['read', 'edit']),
    network: z.boolean(),
    paid: z.boolean(),
    outsideCode: z.literal(false),
  }),
  tools: z.array(z.string()),
  recipe: z.object({ ask: z.string().max(2000), steps: z.array(z.string()) }),
  keptFrom: z.string().max(80).optional(),
});

export function readPluginRecord(value: unknown): PluginRecord | undefined {
  return recordOf.safeParse(value).data;
}

function skillTextOf({ id, name, recipe, tools }: PluginRecord): string {
  // The name is quoted here and the whole description once more below, so that quotes or colons in
  // it cannot break the front matter.
  const called = JSON.stringify(name);
  const use = `${name}: the person's own way to do this, kept from a chat. Use it when they ask for ${called} or for the same thing again.`;
  return [
    ...['---', `name: ${id}`, `description: ${JSON.stringify(use)}`, '---', ''],
    ...[`# ${name}`, '', `The person kept this from a chat where they asked: ${JSON.stringify(recipe.ask)}`, ''],
    ...['When they ask for it, do these steps on the project open now:', ''],
    ...recipe.steps.map((step, index) => `${index + 1}. ${step}`),
    '',
    ...(tools.length ? [`Tools it used: ${tools.join(', ')}.`] : []),
    ...['Do only what these steps cover; ask before anything else.', ''],
  ].join('\n');
}

/** All that a plugin's folder holds. The record decides every byte of it. */
export function filesOf(record: PluginRecord): Record<string, string> {
  const { id, name } = record;
  return {
    [recordFile]: jsonText(record),
    '.claude-plugin/plugin.json': jsonText({ name: id, version: '1.0.0', description: name }),
    [`skills/${id}/${skillFileName}`]: skillTextOf(record),
  };
}

/**
 * The record of a folder that is whole: these files and no others, as the record has them. Whatever else somebody put
 * there would be read by agents as the person's own words, or run.
 */
export async function readPlugin(folder: Folder): Promise<PluginRecord | undefined> {
  try {
    const record = readPluginRecord(JSON.parse(await readFile(join(folder, recordFile), 'utf8')));
    if (!record) return undefined;
    const { [recordFile]: _, ...files } = filesOf(record);
    const entries = await readdir(folder, { recursive: true, withFileTypes: true });
    // Paths become relative with forward slashes, as filesOf has them. A link or other special
    // entry turns into `no file`, which matches no expected path and so fails the folder.
    const found = entries
      .filter((entry) => !entry.isDirectory())
      .map((entry) => (entry.isFile() ? join(entry.parentPath, entry.name).slice(folder.length + 1) : 'no file'))
      .map((path) => path.replaceAll(sep, '/'));
    const isComplete = found.toSorted().join('\n') === [recordFile, ...Object.keys(files)].toSorted().join('\n');
    // These are `.claude-plugin`, `skills` and the one named by the id. An empty extra folder
    // appears in no file path, so only this count notices it.
    const folders = entries.filter((entry) => entry.isDirectory()).length;
    if (!isComplete || folders !== 3) return undefined;
    const texts = await Promise.all(Object.keys(files).map((path) => readFile(join(folder, path), 'utf8')));
    return texts.join('') === Object.values(files).join('') ? record : undefined;
  } catch {
    // A missing folder, an unreadable file or broken JSON counts as not whole too.
    return undefined;
  }
}
