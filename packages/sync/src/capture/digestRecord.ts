import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { existsSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';

export interface Digests {
  /** What tells one state of a file from another, and the digest of that state. */
  byPath: Map<ProjectPath, { key: number; sha256: string }>;
  /** There are some that the record does not have. */
  isNew: boolean;
}

const recordShape = z.object({
  version: z.literal(1),
  digests: z.array(z.tuple([z.string(), z.number(), z.string()])),
});

const forgottenMs = 90 * 86_400_000;

/** A project's own, wherever it is moved on its drive. */
export function digestFile(folder: Folder, project: Folder): string {
  const { dev, ino } = statSync(project, { bigint: true });
  return join(folder, `${dev}-${ino}.json`);
}

/** Can be found out again at any time, at the price of reading the whole project. */
export async function readDigests(file: string): Promise<Digests> {
  const record = recordShape.safeParse(await readJsonOr(file, undefined).catch(() => undefined)).data;
  if (record) utimesSync(file, new Date(), new Date());
  return {
    byPath: new Map(record?.digests.map(([path, key, sha256]) => [path, { key, sha256 }])),
    isNew: false,
  };
}

export async function writeDigests(file: string, digests: Digests): Promise<void> {
  if (!digests.isNew) return;
  digests.isNew = false;
  const rows = Array.from(digests.byPath, ([path, { key, sha256 }]) => [path, key, sha256]);
  await writeWhole(file, JSON.stringify({ version: 1, digests: rows }));
}

/** Those of projects that have not been looked at for months. */
export function sweepDigests(folder: Folder): void {
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    const file = join(folder, name);
    if (Date.now() - statSync(file).mtimeMs > forgottenMs) rmSync(file, { force: true });
  }
}
