import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';

const stills = new Map<string, Promise<string | null>>();
/** The main process makes one picture at a time, and gives up an older wish for a newer one. */
let last: Promise<unknown> = Promise.resolve();

/** What the film looked like before or after a step; null when that cannot be shown any more. */
export function askStill(project: Folder, step: string, side: 'before' | 'after', at: Seconds): Promise<string | null> {
  const key = [step, side, at].join(' ');
  const known = stills.get(key);
  if (known) return known;
  const still = last.then(() => desktop.agent.stepStill(project, step, side, at)).catch(() => null);
  stills.set(key, still);
  last = still;
  void still.then((picture) => picture === null && stills.delete(key));
  return still;
}
