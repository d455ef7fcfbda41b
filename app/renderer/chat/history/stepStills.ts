import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';

const mostKept = 200;
const stills = new Map<string, Promise<string | null>>();
/** The main process makes one picture at a time. The latest wish goes first: it is what the person looks at. */
const wishes: (() => Promise<void>)[] = [];
let isAsking = false;

/** What the film looked like before or after a step; null when that cannot be shown any more. */
export function askStill(project: Folder, step: string, side: 'before' | 'after', at: Seconds): Promise<string | null> {
  const key = [step, side, at].join(' ');
  const known = stills.get(key);
  if (known) return known;
  const still = new Promise<string | null>((resolve) => {
    wishes.push(() => desktop.agent.stepStill(project, step, side, at).then(resolve, () => resolve(null)));
  });
  stills.set(key, still);
  if (stills.size > mostKept) stills.delete(stills.keys().next().value!);
  void still.then((picture) => picture === null && stills.delete(key));
  if (!isAsking) void askAll();
  return still;
}

async function askAll() {
  isAsking = true;
  // Cards that come into view together have all asked by then.
  await new Promise((resolve) => setTimeout(resolve));
  while (wishes.length > 0) await wishes.pop()!();
  isAsking = false;
}
