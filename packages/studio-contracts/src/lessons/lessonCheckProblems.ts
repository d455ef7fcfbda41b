/*
 * Holds each check of a lesson against the piece that the same lesson asks for; a check yields at
 * most one sentence, that of the first rule it breaks, and an empty list means that no rule was
 * broken.
 */
import type { Lesson, LessonCheck } from './lesson.ts';

/** Where a lesson's checks ask for something else than the lesson does. A sentence for each such check. */
export function lessonCheckProblems({ checks, kind, makeIt }: Pick<Lesson, 'checks' | 'kind' | 'makeIt'>): string[] {
  // A text may stand in the main prompt or in that of a later layer, as the piece can be built
  // over several requests.
  const asked = [makeIt.prompt, ...(makeIt.layers ?? []).map(({ prompt }) => prompt)].join('\n');
  const problemOf = ({ params, type }: LessonCheck): string | undefined => {
    if (kind === 'moment' && type === 'textPresent' && !asked.includes(String(params.text)))
      return 'its text is not in the prompt verbatim';
    // With a target of 5 s, 5.04 passes and 5.1 is reported.
    if (type === 'duration' && Math.abs(Number(params.s) - makeIt.targetDurationS) > 0.05)
      return 'its length disagrees with makeIt.targetDurationS';
    if (type === 'finalHoldS' && !(typeof params.s === 'number' && params.s > 0))
      return 'a zero-second hold checks nothing';
    // Number.isFinite converts nothing, so "2" as a string is reported just like a missing field.
    if (type === 'scaleSpan' && !['from', 'to', 'startS', 'endS'].every((name) => Number.isFinite(params[name])))
      return 'scaleSpan needs numbers for from, to, startS and endS';
    return undefined;
  };
  return checks.flatMap((check) => {
    const problem = problemOf(check);
    return problem ? [`check ${check.id}: ${problem}`] : [];
  });
}
