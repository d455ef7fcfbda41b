/*
 * Reads lessons, the learning path and the clips for terms from one folder and checks them against
 * the schemas. load reads the clips first, since read puts them into the terms of each lesson,
 * then reads the lessons side by side and sorts them. A lesson that fails is told through `warn`
 * and left out, so one bad file doesn't cost the others. Nothing is kept between calls.
 */
import type { Lesson, LessonVisual } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { lessonSchema, pathSchema, visual } from './lessonSchema.ts';

const ending = '.json';

/** The lessons that ship with the app: `lessons/ID.json`, `path.json`, and a folder for each beginning in `starters`. */
export function createLessonLibrary(folder: Folder, warn: (line: string) => void) {
  const skipped = (file: string, failure: Error) => warn(`[lessons] skipped ${file} ${failure.message}`);

  /** A word is shown by the same clip in every lesson that teaches it. */
  async function readTermVisuals(): Promise<Record<string, LessonVisual>> {
    const file = 'termVisuals.json';
    try {
      // The record is parsed as a whole: one bad entry loses all the shared clips, but the lessons
      // still load without them.
      return z.record(z.string(), visual).parse(await readJsonOr(join(folder, file), {}));
    } catch (failure) {
      skipped(file, failure as Error);
      return {};
    }
  }

  async function read(file: string, visuals: Record<string, LessonVisual>): Promise<Lesson> {
    // The undefined fallback doesn't fit the schema, so it throws here and load skips the lesson.
    const lesson = lessonSchema.parse(await readJsonOr(join(folder, 'lessons', file), undefined));
    // Lesson `fades` has to be in `fades.json`. As file names differ within a folder, this also
    // keeps two lessons from sharing an id.
    if (file !== lesson.id + ending) throw new Error(`${file} holds lesson ${lesson.id}`);
    const { nameIt } = lesson;
    // The term is spread last, so a clip of its own wins over the shared one for its tag.
    const terms = nameIt?.terms.map((term) => ({ visual: visuals[term.tag], ...term }));
    return { ...lesson, ...(nameIt && terms && { nameIt: { ...nameIt, terms } }) };
  }

  /** Every lesson that can be read, in the order in which they are taken. */
  async function load(): Promise<Lesson[]> {
    const files = (await readdir(join(folder, 'lessons')).catch(() => [])).filter((name) => name.endsWith(ending));
    if (!files.length) return [];
    const visuals = await readTermVisuals();
    const lessons = files.toSorted().map((file) =>
      read(file, visuals).catch((failure: Error) => {
        skipped(file, failure);
        // An empty array disappears in `flat()`, which is how a skipped lesson leaves no hole.
        return [];
      }),
    );
    return (await Promise.all(lessons)).flat().toSorted(inOrder);
  }

  return {
    load,
    // Reads the whole folder each time, and gives undefined for a lesson that was skipped.
    byId: async (id: string) => (await load()).find((lesson) => lesson.id === id),
    // Unlike load, this rejects when the content doesn't fit the schema.
    readPath: async () => pathSchema.parse(await readJsonOr(join(folder, 'path.json'), { stages: [] })),
    starterFolder: ({ starter }: Pick<Lesson, 'starter'>) => starter && join(folder, 'starters', starter),
  };
}

export type LessonLibrary = ReturnType<typeof createLessonLibrary>;

/**
 * Path lessons come first, then stage, then order, where a missing number counts as 0. The id
 * settles ties, so the order doesn't hang on how the files were read.
 */
function inOrder(one: Lesson, other: Lesson): number {
  const rank = ({ kind }: Lesson) => Number(kind !== 'path');
  return (
    rank(one) - rank(other) ||
    (one.stage ?? 0) - (other.stage ?? 0) ||
    (one.order ?? 0) - (other.order ?? 0) ||
    one.id.localeCompare(other.id)
  );
}
