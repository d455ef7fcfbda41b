/*
 * Tries the two queues that lessons rely on, saving and checking, against a stubbed bridge whose
 * answers come late. The delay makes the calls overlap, which is what the queues are for. Both
 * tests go through the real lesson state and count what reached the bridge.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { requestLessonChecks } from './checks/lessonChecks.ts';
import { saveLessonSession } from './lessonSession.ts';
import { keepLesson, lessonStateOf } from './lessonState.ts';

const project = '/films/lesson';
const makeIt = { prompt: '', targetDurationS: 6, size: { width: 1920, height: 1080 }, brief: {} };
const lesson: Lesson = { id: 'a', kind: 'path', title: 'A', makeIt, checks: [] };
const fresh: LessonSession = { step: 0, maxStep: 0, quiz: {}, rung: null, built: false, added: null, layer: 0 };

/** The main process, which takes its time. */
let stored: LessonSession;
/**
 * Merges only the top level, so a `quiz` that is sent replaces the stored one whole. Earlier
 * answers survive only if the caller sends them along.
 */
const saveSession = vi.fn(async (_project: string, change: Partial<LessonSession>) => {
  await new Promise((settle) => setTimeout(settle, 5));
  return (stored = { ...stored, ...change });
});
const runChecks = vi.fn(async (_project: string, _options: { counted: boolean }) => {
  await new Promise((settle) => setTimeout(settle, 5));
  return [];
});
beforeEach(() => {
  stored = fresh;
  vi.clearAllMocks();
  const answer = async () => ({ lessons: [], path: { stages: [] }, progress: {}, celebrated: [] });
  vi.stubGlobal('desktop', { lessons: { saveSession, runChecks, list: answer } });
  keepLesson(project, lesson, fresh);
});

test('answers that are given quickly are all kept, and a press that is repeated is saved once', async () => {
  await Promise.all([
    saveLessonSession(project, { quiz: { word0: 1 } }),
    saveLessonSession(project, { quiz: { word1: 0 } }),
    saveLessonSession(project, { quiz: { word1: 0 } }),
  ]);
  // The second save waits for the first, finds `word0` in the state and adds `word1`. The third
  // equals the one before it and shares its promise, hence two calls.
  expect(lessonStateOf(project)?.session.quiz).toEqual({ word0: 1, word1: 0 });
  expect(saveSession).toHaveBeenCalledTimes(2);
});

test('however often the checks are asked for while they run, they run once more, and count if the person asked', async () => {
  requestLessonChecks(project, lesson, true);
  requestLessonChecks(project, lesson, true);
  requestLessonChecks(project, lesson, false);
  // The first run's results are dropped because more was asked for meanwhile, so results appear
  // only after the second. An empty list is truthy and ends the wait.
  await vi.waitUntil(() => lessonStateOf(project)?.results);
  // The last two requests fold into one run, and the uncounted one does not undo the counted one:
  // false || true.
  expect(runChecks.mock.calls.map(([, { counted }]) => counted)).toEqual([true, true]);
  expect(lessonStateOf(project)?.checking).toBe(false);
});
