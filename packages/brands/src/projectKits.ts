import { WORKSPACE_KIT } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { join } from 'node:path';
import { z } from 'zod';

const record = z.object({ kitId: z.string().min(1).max(200).nullable() });
const fileOf = (project: Folder) => join(project, '.vantora', 'brand-kit.json');

/** Which kit the project's films follow; null for none. It lies in the project, and goes where that goes. */
export async function pickedKit(project: Folder): Promise<string | null> {
  const read = record.safeParse(await readKept(fileOf(project), {})).data;
  return read ? read.kitId : WORKSPACE_KIT;
}

export async function pickKit(project: Folder, kitId: unknown): Promise<void> {
  await writeKept(fileOf(project), record.parse({ kitId }));
}
