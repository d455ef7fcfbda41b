import type { Lesson } from '../../lessons/lesson.ts';
import type { LessonCheckResult, LessonSession } from '../../lessons/lessonSession.ts';
import type { OpenedProject } from '../../projects/projectRecords.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export interface LearningPath {
  stages: {
    n: number;
    name: string;
    /** `parts`: ids of the lessons that follow each other in it. `live`: it can be taken. */
    lessons: { id: string; title: string; parts: string[]; live: boolean }[];
  }[];
  certification?: { id: string };
}

export interface LessonProgress {
  /** ISO texts. */
  startedAt: string;
  doneAt?: string;
  /** How often the person asked for its checks. */
  attempts: number;
  projectPath?: Folder;
}

export interface LessonList {
  path: LearningPath;
  lessons: Lesson[];
  /** By lesson. */
  progress: Record<string, LessonProgress>;
  /** Stages whose award was shown; null: nobody has kept count. */
  celebrated: number[] | null;
}

export const lessonsBridge = {
  'lessons:list': call<() => LessonList>({ tab: true }),
  /** `missing`: media of the lesson that could not be fetched. Starting it again tries again. */
  'lessons:start': call<
    (
      lessonId: string,
      options?: { fresh?: boolean },
    ) => { project: OpenedProject; prompt?: string; missing?: ProjectPath[] }
  >({ tab: true }),
  /** Null: the project is no lesson's. */
  'lessons:current': call<(project: Folder) => Lesson | null>({ tab: true }),
  'lessons:session': call<(project: Folder) => LessonSession>({ tab: true }),
  /** Fields that are not as they should be are left out. */
  'lessons:saveSession': call<(project: Folder, change: Partial<LessonSession>) => LessonSession>({ tab: true }),
  /** `counted`: the person has asked for it. */
  'lessons:runChecks': call<(project: Folder, options: { counted: boolean }) => LessonCheckResult[]>({ tab: true }),
  /** The person picks a file, or gets the `sample`; null: they picked none. */
  'lessons:chooseLogo': call<(project: Folder, sample?: boolean) => ProjectPath | null>(),
  'lessons:celebrate': call<(stage: number) => void>({ tab: true }),
  /** One of `lessonEvents`. */
  'lessons:event': call<(name: string, fields: Record<string, unknown>) => void>({ tab: true }),
};
