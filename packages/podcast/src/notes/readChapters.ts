import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { readShowNotes } from './showNotes.ts';

const chapter = z.object({ time: z.number().min(0), title: z.string().min(1) });
const saved = z.object({ chapters: z.array(chapter), duration: z.number() });
/** A video is as long as its film, but for its last frame. */
const nearly: Seconds = 0.5;

/** The chapters of a video of this length: those that were kept for it, else the episode's. Others would lead astray. */
export async function readChapters(project: Folder, length: Seconds): Promise<z.infer<typeof chapter>[]> {
  const kept = await readRecord(project, records.chapters, saved);
  if (kept && Math.abs(kept.duration - length) < nearly) return kept.chapters;
  const notes = await readShowNotes(project);
  return notes && !notes.stale ? notes.chapters : [];
}
