/*
 * Cleans the titles of a finished video's chapters, checks them against the video's length and
 * writes them as one record. All checks come before the write, so a refused list leaves the
 * earlier record as it was.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { records } from '../projectPaths.ts';
import { chapterLimits, checkChapters } from './checkTexts.ts';

/** Signs that show nothing, and blanks in a row, come with text that was copied from elsewhere. */
const clean = (title: unknown) =>
  typeof title === 'string'
    ? title
        .replaceAll(/[\p{Cc}\p{Cf}]+/gu, ' ')
        .replaceAll(/\s+/g, ' ')
        .trim()
    : title;

/** Chapters for the description of the finished video. */
export async function saveChapters(
  project: Folder,
  chapters: readonly { time: unknown; title: unknown }[],
  { length, writes }: { length: Seconds; writes: Pick<ProjectWrites, 'change'> },
): Promise<{ saved: ProjectPath; chapters: number }> {
  // Written this way round, the test also refuses NaN, which a plain `length <= 0` would let
  // through.
  if (!(length > 0)) throw new Refusal("The video's length is not known, so chapters cannot be timed against it.");
  // A list that is too long is passed on uncleaned, since checkChapters refuses it by its count
  // before it reads a title. A title that is no text also passes unchanged and is refused there.
  const cleaned =
    chapters.length > chapterLimits.most
      ? chapters
      : chapters.map(({ time, title }) => ({ time, title: clean(title) }));
  const checked = checkChapters(cleaned, length, 'video');
  for (const [place, { title }] of checked.entries())
    if (/[<>]/.test(title))
      throw new Refusal(
        `The chapter ${place + 1} title has < or >; YouTube does not accept them in a description. Reword it.`,
      );
  // The length is stored because readChapters uses these chapters only for a video whose length is
  // within half a second of it.
  const record = { chapters: checked, duration: length, savedAt: new Date().toISOString() };
  await writes.change(project, { label: 'Chapters' }, [records.chapters], async () => {
    await writeInside(project, records.chapters, jsonText(record));
    return { result: undefined };
  });
  return { saved: records.chapters, chapters: checked.length };
}
