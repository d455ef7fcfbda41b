import type { References, Restorable } from '@vantora/core/references/readReferences.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** How often the film names each medium, in the order in which it first does. */
export async function countUses(
  first: ProjectPath,
  read: (path: ProjectPath) => Promise<References | undefined>,
): Promise<{ uses: Map<ProjectPath, number>; restorable: Map<ProjectPath, Restorable[]> }> {
  const restorable = new Map<ProjectPath, Restorable[]>();
  const uses = new Map<ProjectPath, number>();
  const texts = new Set([first]);
  // The set grows while it is walked.
  for (const path of texts) {
    const found = await read(path);
    for (const text of found?.texts ?? []) texts.add(text);
    for (const medium of found?.media ?? []) uses.set(medium, (uses.get(medium) ?? 0) + 1);
    for (const { from, ...one } of found?.derived ?? []) restorable.set(from, [...(restorable.get(from) ?? []), one]);
  }
  return { uses, restorable };
}
