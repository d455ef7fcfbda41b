import type { LearningPath, LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';

/** An entry of the path: one lesson, or several that follow each other. */
export interface PathEntry {
  id: string;
  title: string;
  minutes: number;
  /** Those of its lessons that there are, in order. */
  parts: string[];
  /** The part to go on with. */
  resumeId: string;
  isBegun: boolean;
  done: boolean;
  live: boolean;
}

export interface PathStage {
  n: number;
  name: string;
  /** The stages before it are done. */
  open: boolean;
  /** All that can be taken of it. */
  done: boolean;
  /** It is, or was before it had further lessons. */
  earned: boolean;
  lessons: PathEntry[];
}

export interface LessonPath {
  stages: PathStage[];
  /** What the whole path ends with, once its stages are done. */
  certification: PathEntry | undefined;
  next: PathEntry | undefined;
  /** Of the lessons that can be taken. */
  done: number;
  count: number;
}

/** The learning path as the person stands on it. What is not on this computer cannot be taken. */
export function lessonPath({ celebrated, lessons, path, progress }: LessonList): LessonPath {
  const known = new Map(lessons.map((lesson) => [lesson.id, lesson]));
  let open = true;
  const stages = path.stages.map(({ lessons: entries, n, name }) => {
    const own = entries.map((entry) => entryOf(entry, known, progress));
    const live = own.filter((entry) => entry.live);
    const isDone = live.every((entry) => entry.done);
    const done = isDone && live.length > 0;
    const earned = done || celebrated?.includes(n) === true;
    const stage = { n, name, open, done, earned, lessons: own };
    open &&= isDone || earned;
    return stage;
  });
  const last = path.certification && known.get(path.certification.id);
  const certification = last && entryOf({ ...last, parts: [last.id], live: true }, known, progress);
  const live = [...stages.flatMap((stage) => stage.lessons), ...(certification ? [certification] : [])].filter(
    (entry) => entry.live,
  );
  return {
    stages,
    certification,
    next: live.find(({ done }) => !done),
    done: live.filter(({ done }) => done).length,
    count: live.length,
  };
}

function entryOf(
  { id, live, parts, title }: LearningPath['stages'][number]['lessons'][number],
  known: ReadonlyMap<string, Lesson>,
  progress: LessonList['progress'],
): PathEntry {
  const own = parts.filter((part) => known.has(part));
  const left = own.filter((part) => !progress[part]?.doneAt);
  const isLive = live && known.has(id);
  return {
    id,
    title,
    minutes: own.reduce((sum, part) => sum + (known.get(part)!.minutes ?? 0), 0),
    parts: own,
    resumeId: left[0] ?? own[0] ?? id,
    isBegun: own.some((part) => progress[part] !== undefined),
    done: isLive && left.length === 0,
    live: isLive,
  };
}

/** What to go on with once a part is done: the next part of its lesson, else the next lesson. */
export function nextAfterPart({ stages }: LessonPath, part: string): { id: string; title: string } | null {
  const lessons = stages.filter(({ open }) => open).flatMap((stage) => stage.lessons);
  const place = lessons.findIndex(({ parts }) => parts.includes(part));
  const lesson = lessons[place];
  if (!lesson) return null;
  const { done, parts, resumeId, title } = lesson;
  const following = resumeId === part ? parts[parts.indexOf(part) + 1] : resumeId;
  if (!done && following !== undefined)
    return { id: following, title: `${title}, part ${parts.indexOf(following) + 1} of ${parts.length}` };
  const later = lessons.slice(place + 1).find((one) => one.live && !one.done);
  return later ? { id: later.resumeId, title: later.title } : null;
}
