import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { z } from 'zod';

/** One of the project's records; nothing where there is none, or none that makes sense any more. */
export async function readRecord<Shape extends z.ZodType>(
  project: Folder,
  path: ProjectPath,
  shape: Shape,
): Promise<z.infer<Shape> | undefined> {
  const text = await unlessMissing(readInside(project, path));
  return text && parseRecord(text.toString('utf8'), shape);
}

export function parseRecord<Shape extends z.ZodType>(text: string, shape: Shape): z.infer<Shape> | undefined {
  try {
    return shape.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}
