import { during } from './openSteps.ts';
import { currentApiOperation } from './withApiOperation.ts';

/** A step of the call that is under way: how long it took goes with the call's report, as `field`. */
export async function openStep<Result>(field: `${string}_ms`, work: () => Result | Promise<Result>): Promise<Result> {
  const began = performance.now();
  try {
    return await during('step', field, work);
  } finally {
    Object.assign(currentApiOperation()?.fields ?? {}, { [field]: Math.round(performance.now() - began) });
  }
}
