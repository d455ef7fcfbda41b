/*
 * Keeps the list of creations of one project in a JSON file in its side folder. The functions that
 * change it take the lock on that file, read the rows anew, and write the whole list back. Readers
 * take no lock and get only the rows that fit the schema.
 */
import type { CreationRow, MakingTarget } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { keptRequest } from './creationKinds.ts';
import { madeFile } from './madeFile.ts';

/** Older ones are forgotten; their files stay. */
const mostRows = 400;
const fileOf = (project: Folder) => join(project, sideFolder, 'creations.json');

const row = z.int().min(0).max(10_000);
const second = z.number().min(0);
const word = z.string().max(1000);
const place = z
  .object({ start: second, track: row, insertRow: row.exactOptional(), seconds: second.exactOptional() })
  .optional();
const replaces = z
  .object({
    ...{ id: word.exactOptional(), vnaId: word.exactOptional(), sourceFile: word.exactOptional() },
    ...{ selector: word.exactOptional(), selectorIndex: row.exactOptional() },
    ...{ label: word, shown: word },
  })
  .optional();
/**
 * Strict, because `generate` parses new targets with it. In a stored row the same two schemas are
 * wrapped in `catch`, so a place that no longer fits is dropped and the row stays.
 */
export const makingTarget: z.ZodType<MakingTarget> = z.object({ place, replaces });
const creationRow: z.ZodType<CreationRow> = z.object({
  id: z.string().min(1).max(100),
  via: z.enum(['ui', 'tool']),
  job: z.string().max(200).optional().catch(undefined),
  input: keptRequest,
  state: z.enum(['running', 'waiting', 'done', 'failed']),
  files: z.array(madeFile),
  message: z.string().nullable(),
  need: z.enum(['key', 'new_key', 'credits', 'vna_usage', 'vna_plan']).nullable(),
  createdAt: z.number(),
  place: place.catch(undefined),
  replaces: replaces.catch(undefined),
});

export async function readCreations(project: Folder): Promise<CreationRow[]> {
  const rows = await readKept(fileOf(project), []);
  // A row that does not parse is left out instead of failing the whole list, which is why
  // `keptRequest` has to go on accepting old requests.
  return rows.flatMap((row) => creationRow.safeParse(row).data ?? []);
}

/** Adds the row, or changes the one of its id; answers whether anything is different now. */
export async function keepCreation(project: Folder, row: CreationRow): Promise<boolean> {
  const file = fileOf(project);
  return withFileLock(file, async () => {
    // Read inside the lock; with rows read before it, two writers at once would lose one of the
    // changes.
    const rows = await readCreations(project);
    const at = rows.findIndex(({ id }) => id === row.id);
    // For a new id `at` is -1 and `rows[-1]` is undefined, so a new row is never taken for
    // unchanged.
    if (isDeepStrictEqual(rows[at], row)) return false;
    // A changed row keeps its position and a new one goes last, so the cut drops the oldest: the
    // 401st row pushes out the first.
    await writeKept(file, (at < 0 ? [...rows, row] : rows.with(at, row)).slice(-mostRows));
    return true;
  });
}

/** Answers whether it had one. */
export async function takePlace(project: Folder, id: string): Promise<boolean> {
  const file = fileOf(project);
  return withFileLock(file, async () => {
    const rows = await readCreations(project);
    // Once the place is taken the row no longer matches, so of two callers the later one gets
    // false.
    const at = rows.findIndex((one) => one.id === id && (one.place ?? one.replaces));
    if (at < 0) return false;
    const { place: _, replaces: __, ...rest } = rows[at]!;
    await writeKept(file, rows.with(at, rest));
    return true;
  });
}

/** Of those that are named, the ones that have failed. */
export async function forgetFailed(project: Folder, ids: readonly string[]): Promise<void> {
  const file = fileOf(project);
  await withFileLock(file, async () => {
    const rows = await readCreations(project);
    await writeKept(
      file,
      rows.filter(({ id, state }) => state !== 'failed' || !ids.includes(id)),
    );
  });
}
