import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const lessonsBridge = {
  'lessons:celebrate': call<(stage: string) => void>({ tab: true }),
  'lessons:chooseLogo': call<(project: Folder, sample?: string) => unknown>(),
  'lessons:current': call<(project: Folder) => unknown>({ tab: true }),
  'lessons:event': call<(name: string, fields: unknown) => void>({ tab: true }),
  'lessons:list': call<() => { path: string; lessons: unknown; progress: unknown; celebrated: unknown }>({ tab: true }),
  'lessons:runChecks': call<(project: Folder, details: { counted: unknown }) => unknown>({ tab: true }),
  'lessons:saveSession': call<(project: Folder, partialSession: unknown) => unknown>({ tab: true }),
  'lessons:session': call<(project: Folder) => unknown>({ tab: true }),
  'lessons:start': call<(lessonId: string, details?: { fresh: unknown }) => { project: unknown; prompt: unknown }>({
    tab: true,
  }),
};
