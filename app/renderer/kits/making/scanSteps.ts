import type { ScanJob } from '../followScan.ts';

/** What a scan does, and the percentage at which each step is done. */
const steps = [
  { words: 'Opening the site', until: 8 },
  { words: 'Finding the logo', until: 30 },
  { words: 'Collecting the colours', until: 50 },
  { words: 'Looking for the typefaces', until: 70 },
  { words: 'Saving pictures', until: 90 },
  { words: 'Putting the kit together', until: 100 },
];

export interface ScanStep {
  words: string;
  state: 'done' | 'now' | 'next';
}

export function scanSteps(job: Pick<ScanJob, 'progress' | 'status'> | null): ScanStep[] {
  const progress = job?.status === 'done' ? 100 : (job?.progress ?? 0);
  const now = steps.findIndex(({ until }) => progress < until);
  return steps.map(({ words }, place) => ({
    words,
    state: now < 0 || place < now ? 'done' : place === now ? 'now' : 'next',
  }));
}

/** The step in progress, else the last one done. */
export function stepWords(job: Pick<ScanJob, 'progress' | 'status'> | null): string {
  const all = scanSteps(job);
  return (all.find(({ state }) => state === 'now') ?? all.findLast(({ state }) => state === 'done') ?? all[0]!).words;
}
