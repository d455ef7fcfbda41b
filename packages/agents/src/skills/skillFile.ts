import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { parse } from 'yaml';

import { fieldsOf, textOf } from '../parsers/parser.ts';

/** A folder that an agent reads before some kind of work: a `SKILL.md`, and whatever it names. */
export interface Skill {
  name: string;
  description: string;
  folder: Folder;
}

export const skillFileName = 'SKILL.md';

/** Nothing where the folder holds no skill, or none that can be read. */
async function readSkill(folder: Folder): Promise<Skill | undefined> {
  const text = await readFile(join(folder, skillFileName), 'utf8').catch(() => undefined);
  if (text === undefined) return undefined;
  const { description, name } = frontMatterOf(text);
  return { name: textOf(name).trim() || basename(folder), description: textOf(description).trim(), folder };
}

/** The skills of a folder, by name. */
export async function skillsIn(folder: Folder): Promise<Skill[]> {
  const names = (await unlessMissing(readdir(folder), [])).filter((name) => !name.startsWith('.')).toSorted();
  const found = await Promise.all(names.map((name) => readSkill(join(folder, name))));
  return found.filter((skill) => skill !== undefined);
}

/** No agent ever sees half of it. Where the folder is there by then, another one was faster with the same files. */
export async function writeFolder(folder: Folder, files: Iterable<readonly [string, Buffer | string]>): Promise<void> {
  const stage = join(dirname(folder), `.stage-${randomUUID()}`);
  try {
    await Promise.all(
      [...files].map(async ([path, content]) => {
        await mkdir(dirname(join(stage, path)), { recursive: true });
        await writeFile(join(stage, path), content);
      }),
    );
    await rename(stage, folder).catch((failure: unknown) => {
      if (!existsSync(folder)) throw failure;
    });
  } finally {
    await rm(stage, { recursive: true, force: true, maxRetries: 3 });
  }
}

export function frontMatterOf(text: string): Record<string, unknown> {
  const [, block = ''] = /^---\r?\n([^]*?)\r?\n---\s*(?:\r?\n|$)/.exec(text) ?? [];
  try {
    return fieldsOf(parse(block)) ?? {};
  } catch {
    // People write descriptions with colons in them, which is no YAML; agents read them all the same.
    return Object.fromEntries([...block.matchAll(/^(\w+):[ \t]*(.*)$/gm)].map(([, name, value]) => [name, value]));
  }
}
