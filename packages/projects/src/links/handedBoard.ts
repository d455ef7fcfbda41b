import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';

/** Comes with a project that a web page has packed for the app. */
export const handOverFile = '.vantora/desktop-cta.json';
const handOver = z.object({ at: z.number(), doc: z.literal('storyboard') });
const freshMs = 600_000;

/** Whether the person has just come from the project's storyboard on the web. */
export async function isBoardHanded(project: Folder, now: Epoch = Date.now()): Promise<boolean> {
  try {
    const { at } = handOver.parse(JSON.parse(String(await readInside(project, handOverFile))));
    return now >= at && now - at < freshMs;
  } catch {
    return false; // nearly every project has no such file
  }
}
