import { during } from './openSteps.ts';

/** Runs the showing of a native dialog: while the person thinks, nothing hangs. */
export function inDialog<Result>(show: () => Result): Result {
  return during('dialog', 'dialog', show);
}
