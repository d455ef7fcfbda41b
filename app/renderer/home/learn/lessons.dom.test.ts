/*
 * Runs `lessonPath` over a small path of two stages at four points of progress and checks the
 * lesson to resume, the open stages and the share done. It also steps the typing demo through one
 * round.
 */
import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { expect, test } from 'vitest';
import { lessonPath } from './lessonPath.ts';
import { demoStep } from './useTypingDemo.ts';

const makeIt = { prompt: '', targetDurationS: 5, size: { width: 16, height: 9 }, brief: {} };
const lesson = (id: string): Lesson => ({ id, kind: 'path', title: id, minutes: 5, makeIt, checks: [] });
const entry = (id: string, parts = [id], live = true) => ({ id, title: id, parts, live });
const done = { startedAt: '2026-01-01', attempts: 1, doneAt: '2026-01-02' };
/**
 * Three lessons make two live entries: "brief" in two parts, and "sound". "not-written" has no
 * lesson behind it, so it is not live and is left out of the count, which is why the shares are
 * out of 2.
 */
const list = (progress: LessonList['progress']): LessonList => ({
  lessons: ['brief', 'brief-b', 'sound'].map(lesson),
  path: {
    stages: [
      { n: 1, name: 'Words', lessons: [entry('brief', ['brief', 'brief-b']), entry('not-written')] },
      { n: 2, name: 'Ears', lessons: [entry('sound')] },
    ],
  },
  progress,
  celebrated: null,
});

// An entry is done when its last known part is: with "brief" finished and "brief-b" left, the
// share stays 0/2 and the second stage stays shut. With both finished it becomes 1/2 and "sound"
// is next.
test.each([
  { why: 'at first only the first stage is open', progress: {}, resume: 'brief', open: [true, false], share: '0/2' },
  {
    why: 'a lesson goes on with its next part',
    progress: { brief: done },
    resume: 'brief-b',
    open: [true, false],
    share: '0/2',
  },
  {
    why: 'what is not written yet holds nobody up',
    progress: { brief: done, 'brief-b': done },
    resume: 'sound',
    open: [true, true],
    share: '1/2',
  },
  {
    why: 'all done',
    progress: { brief: done, 'brief-b': done, sound: done },
    resume: undefined,
    open: [true, true],
    share: '2/2',
  },
] as { why: string; progress: LessonList['progress']; resume: string | undefined; open: boolean[]; share: string }[])(
  '$why',
  ({ open, progress, resume, share }) => {
    const path = lessonPath(list(progress));
    expect(path.next?.resumeId).toBe(resume);
    expect(path.stages.map((stage) => stage.open)).toEqual(open);
    expect(`${path.done}/${path.count}`).toBe(share);
  },
);

// The text has a length of 4, because the emoji takes two code units. The count therefore goes 1,
// 3, 4 and skips 2, which would cut the emoji in half.
test('the demo types whole letters, sends, and begins again', () => {
  let state: Parameters<typeof demoStep>[1] = { beat: 'typing', typed: 0 };
  const seen = Array.from({ length: 6 }, () => {
    state = demoStep('a🎬b', state).next;
    return `${state.beat} ${state.typed}`;
  });
  expect(seen).toEqual(['typing 1', 'typing 3', 'typing 4', 'pressed 4', 'sent 4', 'typing 0']);
});
