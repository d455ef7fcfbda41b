/** What a request waits for before its agent is started. */
export type StartWait = 'signin' | 'setup' | 'arguments' | 'skills';

/** Whole milliseconds for each wait; one that comes twice counts twice. */
export type StartWaits = Partial<Record<StartWait, number>>;

export async function timedWait<Result>(
  { own }: { own: { startWaits: StartWaits } },
  name: StartWait,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  const began = performance.now();
  try {
    return await work();
  } finally {
    own.startWaits[name] = (own.startWaits[name] ?? 0) + Math.round(performance.now() - began);
  }
}
