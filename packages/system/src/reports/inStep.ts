import { during } from './openSteps.ts';

/** Runs work that can hold up the main thread, under a name for whoever looks into a hang. */
export function inStep<Result>(name: string, work: () => Result): Result {
  return during('step', name, work);
}
