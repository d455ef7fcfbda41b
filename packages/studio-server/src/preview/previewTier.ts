import { readPlain } from '@vantora/system/files/readPlain.ts';
import type { previewsBridge } from '@vantora/studio-contracts/bridge/areas/previews.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';

const tiers = ['still', 'light', 'full'] as const;
export type PreviewTier = (typeof tiers)[number];

const everyMs = 10_000;

export interface MemoryFacts {
  /** How much of all memory programs can still have, in percent. */
  freePercent?: number;
  /** How much of the last ten seconds some program waited for memory, in percent. */
  stalledPercent?: number;
}

function tierFor({ freePercent = 100, stalledPercent = 0 }: MemoryFacts): PreviewTier {
  if (freePercent < 5 || stalledPercent > 40) return 'still';
  return freePercent < 15 || stalledPercent > 10 ? 'light' : 'full';
}

/** Linux alone tells both cheaply; elsewhere previews are full. */
async function readMemory(): Promise<MemoryFacts> {
  if (process.platform !== 'linux') return {};
  const read = (file: string) => readPlain(file).catch(() => '');
  const [memory, pressure] = await Promise.all([read('/proc/meminfo'), read('/proc/pressure/memory')]);
  const [total, available] = ['MemTotal', 'MemAvailable'].map((name) =>
    Number(new RegExp(`^${name}:\\s*(\\d+)`, 'm').exec(memory)?.[1]),
  );
  const stalled = Number(/some avg10=([\d.]+)/.exec(pressure)?.[1]);
  return {
    ...(total && available && { freePercent: (available / total) * 100 }),
    ...(stalled && { stalledPercent: stalled }),
  };
}

/** How much a preview may ask of this machine just now. It falls at once, and rises when two readings agree. */
export function watchPreviewTier(read: () => Promise<MemoryFacts> = readMemory) {
  let tier: PreviewTier = 'full';
  let rising: PreviewTier | undefined;

  async function look(): Promise<PreviewTier> {
    const wanted = tierFor(await read().catch(() => ({})));
    const isHigher = tiers.indexOf(wanted) > tiers.indexOf(tier);
    if (!isHigher || rising === wanted) tier = wanted;
    rising = isHigher && tier !== wanted ? wanted : undefined;
    return tier;
  }
  const first = look();
  const timer = setInterval(() => void look(), everyMs).unref();
  return { first, look, current: () => tier, stop: () => clearInterval(timer) };
}

export const buildPreviewTierHandlers = (watch: Pick<ReturnType<typeof watchPreviewTier>, 'first' | 'current'>) =>
  ({
    'previews:tier': () => watch.first.then(watch.current),
  }) satisfies Handlers<typeof previewsBridge>;
