import { copyProjectFolder } from '@vantora/projects/copyProject.ts';
import { writeBlankProject } from '@vantora/projects/blankProject.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { LessonDownloads } from './lessonDownloads.ts';
import type { LessonLibrary } from './lessonLibrary.ts';
import { newNote, readNote, writeNote } from './lessonNote.ts';

interface StartParts {
  library: Pick<LessonLibrary, 'byId' | 'starterFolder'>;
  downloads: Pick<LessonDownloads, 'placeAll'>;
  /** Makes a project of that name; `fill` writes into its folder before anybody sees it. */
  create: (name: string, fill: (folder: Folder) => Promise<unknown>) => Promise<Folder>;
}

export interface StartedLesson {
  lesson: Lesson;
  project: Folder;
  /** It goes on where the person has left it. */
  isResumed: boolean;
  /** Media that could not be fetched. */
  missing: ProjectPath[];
}

/** `recorded`: the project in which the lesson was taken up last; nothing to begin anew. */
export async function startLesson(
  id: string,
  recorded: Folder | undefined,
  { create, downloads, library }: StartParts,
): Promise<StartedLesson> {
  const lesson = await library.byId(id);
  if (!lesson) throw new Refusal("That lesson isn't available yet.");
  const place = (project: Folder) => downloads.placeAll(project, lesson.downloads);

  if (recorded !== undefined && (await readNote(recorded))?.lessonId === id)
    return { lesson, project: recorded, isResumed: true, missing: await place(recorded) };

  let missing: ProjectPath[] = [];
  const project = await create(lesson.title, async (folder) => {
    const starter = library.starterFolder(lesson);
    const { size, targetDurationS: duration } = lesson.makeIt;
    if (starter) await copyProjectFolder(starter, folder);
    else await writeBlankProject(folder, { name: lesson.title, ...size, duration });
    missing = await place(folder);
    await writeNote(folder, newNote(id));
  });
  return { lesson, project, isResumed: false, missing };
}

/** What stands in the message box as the lesson opens: nothing where the person words it, or chooses how to. */
export function openingPrompt({ askIt, fillIt, makeIt, unaided }: Lesson): string | undefined {
  return unaided || askIt || fillIt || makeIt.layers ? undefined : makeIt.prompt || undefined;
}
