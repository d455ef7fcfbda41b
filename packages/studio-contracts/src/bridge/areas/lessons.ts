import type { OpenedProject } from '../../projects/projectRecords.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

type Facts = Record<string, unknown>;

export interface Lesson {
  id: string;
  title: string;
  [detail: string]: unknown;
}

export const lessonsBridge = {
  'lessons:list': call<() => { path: Facts[]; lessons: Lesson[]; progress: Facts; celebrated: number[] }>({
    tab: true,
  }),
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
