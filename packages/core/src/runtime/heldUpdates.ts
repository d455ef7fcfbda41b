import type { MotionVariables } from './frameAdapter.ts';

type Attempt = (work: () => unknown) => unknown;

/**
 * Holds back what a film's script does with each step of a motion until everything is put to that moment. Else it would
 * read, of what is set after it, the values of the moment that was shown before.
 */
export function createHeldUpdates() {
  const taken = new WeakSet<object>();
  let held: (() => void)[] = [];
  let attempt: Attempt | undefined;

  return {
    take(motion: MotionVariables | undefined) {
      const heard = motion?.onUpdate;
      if (typeof heard !== 'function' || taken.has(heard)) return;
      const hold: typeof heard = function (...given) {
        if (!attempt) return heard.apply(this, given);
        const own = attempt;
        held.push(() => own(() => heard.apply(this, given)));
      };
      taken.add(hold);
      motion!.onUpdate = hold;
    },
    /** Meanwhile updates wait; `run` is what they are called with then. */
    hold<Result>(work: () => Result, run: Attempt): Result {
      attempt = run;
      try {
        return work();
      } finally {
        attempt = undefined;
      }
    },
    release() {
      const all = held;
      held = [];
      for (const update of all) update();
    },
  };
}
