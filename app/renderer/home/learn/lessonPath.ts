import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';

/** An entry of the path: one lesson, or several that follow each other. */
interface PathEntry {
  id: string;
  title: string;
  minutes: number;
  /** The part to go on with. */
  resumeId: string;
  done: boolean;
  live: boolean;
}

export interface PathStage {
  n: number;
  name: string;
  /** The stages before it are done. */
  open: boolean;
  lessons: PathEntry[];
}

export interface LessonPath {
  stages: PathStage[];
  next: PathEntry | undefined;
  /** Of the lessons that can be taken. */
  done: number;
  count: number;
}

/** The learning path as the person stands on it. */
export function lessonPath({ lessons, path, progress }: LessonList): LessonPath {
  const known = new Map(lessons.map((lesson) => [lesson.id, lesson]));
  let open = true;
  const stages = path.stages.map(({ lessons: entries, n, name }) => {
    const stage = { n, name, open, lessons: entries.map((entry) => entryOf(entry, known, progress)) };
    open &&= stage.lessons.every(({ done, live }) => done || !live);
    return stage;
  });
  const live = stages.flatMap((stage) => stage.lessons).filter((entry) => entry.live);
  return {
    stages,
    next: live.find(({ done }) => !done),
    done: live.filter(({ done }) => done).length,
    count: live.length,
  };
}

function entryOf(
  { id, live, parts, title }: LessonList['path']['stages'][number]['lessons'][number],
  known: ReadonlyMap<string, Lesson>,
  progress: LessonList['progress'],
): PathEntry {
  const own = parts.filter((part) => known.has(part));
  const left = own.filter((part) => !progress[part]?.doneAt);
  const minutes = own.reduce((sum, part) => sum + (known.get(part)!.minutes ?? 0), 0);
  const isLive = live && known.has(id);
  return { id, title, minutes, resumeId: left[0] ?? own[0] ?? id, done: isLive && left.length === 0, live: isLive };
}
