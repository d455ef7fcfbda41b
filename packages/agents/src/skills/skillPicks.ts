import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';

/** Ids that the person has switched, in the order in which they did. What is missing is as it comes. */
export type SkillPicks = Record<string, boolean>;

const fileOf = (project: Folder) => join(project, '.vantora', 'skills.json');

/** They travel with the project's folder. */
export async function readPicks(project: Folder): Promise<SkillPicks> {
  const saved = await readKept(fileOf(project), {});
  return Object.fromEntries(Object.entries(saved).filter(([, on]) => typeof on === 'boolean')) as SkillPicks;
}

export function savePick(project: Folder, id: string, on: boolean): Promise<void> {
  const file = fileOf(project);
  return withFileLock(file, async () => {
    const { [id]: _before, ...others } = await readPicks(project);
    await writeKept(file, { ...others, [id]: on });
  });
}
