/*
 * Reads the transcript beside a recording, and hands its words on only if it names that same
 * recording.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';

/**
 * Loose, so that a word's further fields, such as its speaker, survive the parse.
 */
const saved = z.object({
  audio: z.string(),
  words: z.array(z.looseObject({ id: z.string(), text: z.string(), start: z.number(), end: z.number() })),
});

/** The words of a recording as they lie beside it; none where nobody has written them down. */
export async function readWords(project: Folder, recording: ProjectPath): Promise<TranscriptWord[]> {
  // Only the last extension is swapped: talk/a.mp4 becomes talk/a.transcript.json.
  const text = await unlessMissing(readInside(project, recording.replace(/\.[^./\\]+$/, '.transcript.json')));
  // A missing file counts as an empty transcript, but broken JSON or a wrong shape rejects.
  const { audio, words } = saved.parse(JSON.parse(text?.toString('utf8') ?? '{"audio":"","words":[]}'));
  return audio === recording ? (words as TranscriptWord[]) : [];
}
