/** What the code knew where a failure began, in closed words. */
export interface FailureMarks {
  stage?: string;
  reason?: string;
  [field: string]: unknown;
}

const marks = new WeakMap<object, FailureMarks>();

/** Adds facts to a failure for whoever reports it, and gives it back: `throw markFailure(error, { stage: 'probe' })`. */
export function markFailure<Failure>(failure: Failure, facts: FailureMarks): Failure {
  if (typeof failure === 'object' && failure !== null) marks.set(failure, { ...marks.get(failure), ...facts });
  return failure;
}

/** The facts of a failure and of its causes; the innermost know best. */
export function marksOf(failure: unknown): FailureMarks {
  let found: FailureMarks = {};
  let level: unknown = failure;
  for (let depth = 0; depth < 6 && typeof level === 'object' && level !== null; depth++) {
    found = { ...found, ...marks.get(level) };
    level = (level as { cause?: unknown }).cause;
  }
  return found;
}

export function markedReason(failure: unknown): string | undefined {
  return marksOf(failure).reason;
}
