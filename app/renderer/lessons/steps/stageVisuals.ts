/*
 * Picks the visuals to show large for a step; the first case that fits wins, and an empty list
 * means there are none.
 */
import type { LabelledVisual } from '@vantora/studio-contracts/lessons/lesson.ts';
import { isAnswered } from '../lessonSteps.ts';
import type { LessonHere } from '../useLesson.ts';

/** What a step shows large, in the film's place, while its questions stand in the strip. */
export function stageVisuals({ clipAt, lesson, session, step }: LessonHere): readonly LabelledVisual[] {
  const { fixIt, kind, look, nameIt, seeIt } = lesson;
  const shot = look && [{ ...look, label: kind === 'moment' ? 'The original' : 'An example' }];
  if (step.id === 'look' && shot && nameIt && !isAnswered('word', nameIt.quiz, session)) return shot;
  if (step.id === 'see' || step.id === 'look') {
    // The compared clips give way only when their question is answered and there is practice to
    // follow.
    if (seeIt && !(fixIt && isAnswered('predict', [seeIt], session))) return seeIt.clips;
    const clip = fixIt?.practice[clipAt]?.visual;
    if (clip) return [{ ...clip, label: `Clip ${clipAt + 1}` }];
  }
  // Without a `look`, `shot` is undefined and the empty list takes its place.
  return ((step.id === 'look' || step.id === 'words') && shot) || [];
}
