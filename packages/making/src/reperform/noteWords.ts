/*
 * Stores words and piece notes for a planned job in a JSON file of their own, and lays them over
 * the job's pieces when these are asked for. Writing goes through a check that the job exists,
 * then a merge with what was stored before. The job record itself is only read here.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { progressWords } from './answers.ts';
import { jobFolder, noJob, readJob, type ReperformJob, type ReperformPiece } from './job.ts';
import { type PieceNotes, type Word, withNotes, withWords } from './withWords.ts';

const text = z.string().max(5000);
/**
 * Checked on reading: a file that breaks these limits throws instead of counting as empty.
 */
const noted = z.object({
  words: z.array(z.object({ text, start: z.number() })).max(5000),
  notes: z.record(z.string(), z.object({ moves: text.optional(), line: text.optional() })),
});
/** Beside the job, which belongs to whoever makes its takes just now. */
const fileOf = (id: string) => `${jobFolder(id)}/notes.json`;

async function jobOf(project: Folder, id: string): Promise<ReperformJob> {
  const job = await readJob(project, id);
  if (!job) throw new Refusal(noJob(id));
  return job;
}

/**
 * A missing file means nothing was noted yet and gives empty words and notes.
 */
async function readNotes(project: Folder, id: string): Promise<z.infer<typeof noted>> {
  const written = await unlessMissing(readInside(project, fileOf(id)));
  return written ? noted.parse(JSON.parse(String(written))) : { words: [], notes: {} };
}

/** Keeps what an agent has heard and seen in the pieces. */
export async function noteWords(
  project: Folder,
  id: string,
  { notes, words }: { words: Word[]; notes: PieceNotes },
): Promise<void> {
  await jobOf(project, id);
  if (!words.length && !Object.keys(notes).length) return;
  const before = await readNotes(project, id);
  // Words are replaced as one list, and an empty list keeps the old one. Notes merge by piece
  // name: a new entry for P0a replaces the whole earlier P0a entry, while P0b stays.
  await writeJsonInside(project, fileOf(id), {
    words: words.length ? words : before.words,
    notes: { ...before.notes, ...notes },
  });
}

/** The pieces with what was noted. Those that have takes stay as they were made. */
export async function notedPieces(project: Folder, { id, pieces }: ReperformJob): Promise<ReperformPiece[]> {
  const { notes, words } = await readNotes(project, id);
  return withNotes(withWords(pieces, words), notes);
}

export const progressOf = async (project: Folder, id: string): Promise<string> =>
  progressWords(await jobOf(project, id));
