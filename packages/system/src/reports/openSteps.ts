export type StepKind = 'ipc' | 'step' | 'dialog';

export interface OpenStep {
  kind: StepKind;
  name: string;
  /** On the clock of `performance.now()`. */
  began: number;
}

const open = new Set<OpenStep>();

/** What the process is busy with, oldest first: a watch for hangs says it by name. */
export function listOpenSteps(): OpenStep[] {
  return [...open];
}

/** Gives what `work` gives: a plain result at once, a promise as a promise. */
export function during<Result>(kind: StepKind, name: string, work: () => Result): Result {
  const step = { kind, name, began: performance.now() };
  const over = () => void open.delete(step);
  open.add(step);
  try {
    const result = work();
    if (result instanceof Promise) result.then(over, over);
    else over();
    return result;
  } catch (failure) {
    over();
    throw failure;
  }
}
