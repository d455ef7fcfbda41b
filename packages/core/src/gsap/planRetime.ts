import type { RetimedTween } from '@vantora/studio-contracts/preview/requests.ts';
import { parseForWrite, patchScript, setEntries, setPosition } from './scriptPatch.ts';

/** What to change in the running timeline, where two scripts differ in nothing but times; else null. */
export function planRetime(before: string, after: string): RetimedTween[] | null {
  const [was, now] = [parseForWrite(before)?.located, parseForWrite(after)?.located];
  if (!was || !now || was.length !== now.length) return null;

  // Whatever else differs would still differ once the old script has the new times.
  const retimed = patchScript(before, (patch) => {
    for (const [index, { call, animation }] of patch.parse.located.entries()) {
      const { position, duration } = now[index]!.animation;
      if (position !== animation.position) setPosition(patch, call, position);
      if (duration !== undefined && duration !== animation.duration) setEntries(patch, call.varsArg, { duration });
    }
    return true;
  });
  if (retimed !== after) return null;

  const tweens: RetimedTween[] = [];
  for (const [index, { animation }] of was.entries()) {
    const next = now[index]!.animation;
    const [wasStart, start] = [animation.resolvedStart, next.resolvedStart];
    const [wasDuration, duration] = [animation.duration ?? 0, next.duration ?? 0];
    if (start === wasStart && duration === wasDuration) continue;
    // A place that cannot be told from the text cannot be found in the timeline either.
    if (start === undefined || wasStart === undefined) return null;
    tweens.push({ selector: animation.targetSelector, wasStart, wasDuration, start, duration });
  }
  return tweens;
}
