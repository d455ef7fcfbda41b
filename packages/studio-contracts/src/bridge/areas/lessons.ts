import type { OpenedProject } from '../../projects/projectRecords.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

type Facts = Record<string, unknown>;

export interface Lesson {
  id: string;
  /** One of the learning path, or one about a single moment of the library. */
  kind: 'path' | 'moment';
  title: string;
  minutes?: number;
  momentId?: string;
  [detail: string]: unknown;
}

export interface LessonList {
  path: {
    stages: {
      n: number;
      name: string;
      /** `parts`: ids of the lessons that follow each other in it. `live`: it can be taken. */
      lessons: { id: string; title: string; parts: string[]; live: boolean }[];
    }[];
    certification?: { id: string };
  };
  lessons: Lesson[];
  /** By lesson. Times are ISO texts. */
  progress: Record<string, { startedAt: string; attempts: number; doneAt?: string; projectPath?: Folder }>;
  /** Stages whose award was shown; null: nobody has kept count. */
  celebrated: number[] | null;
}

export const lessonsBridge = {
  'lessons:list': call<() => LessonList>({ tab: true }),
  'lessons:start': call<
    (lessonId: string, options?: { fresh?: boolean }) => { project: OpenedProject; prompt?: string }
  >({ tab: true }),
  'lessons:current': call<(project: Folder) => Lesson | null>({ tab: true }),
  'lessons:session': call<(project: Folder) => Facts>({ tab: true }),
  'lessons:saveSession': call<(project: Folder, change: Facts) => Facts>({ tab: true }),
  'lessons:runChecks': call<(project: Folder, options: { counted: boolean }) => Facts[]>({ tab: true }),
  'lessons:chooseLogo': call<(project: Folder, sample?: string) => ProjectPath | null>(),
  'lessons:celebrate': call<(stage: number) => void>({ tab: true }),
  'lessons:event': call<(name: string, fields: Facts) => void>({ tab: true }),
};
