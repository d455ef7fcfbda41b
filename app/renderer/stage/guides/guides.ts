import type { Size } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { track } from '../../frame/reports.ts';
import { safeZones, type SafeZoneId } from './safeZones.data.ts';

interface Guides {
  grid: boolean;
  /** Pixels of the film. */
  spacing: number;
  rulers: boolean;
  zone: SafeZoneId;
}

const place = 'vna-stage-guides';
export const SPACING = { min: 10, max: 500, step: 10 };

/** What lies over the picture to measure by. The person's own, for all films. */
export const useGuides = create<Guides>(() => ({ grid: false, spacing: 100, rulers: false, zone: 'none', ...read() }));

useGuides.subscribe((guides, before) => {
  const switched = {
    grid: [guides.grid, before.grid],
    rulers: [guides.rulers, before.rulers],
    safe_margins: [guides, before].map(({ zone }) => zone === 'standard'),
  };
  for (const [name, [now, was]] of Object.entries(switched))
    if (now !== was) track(`preview_guide_${name}_${now ? 'enabled' : 'disabled'}`);
  if (guides.zone !== before.zone) track(`preview_safe_zone_${guides.zone}_selected`);
  try {
    localStorage.setItem(place, JSON.stringify(guides));
  } catch (failure) {
    console.warn('[guides]', failure);
  }
});

/** The sites with zones of their own show tall films alone. */
export const isTall = ({ height, width }: Size): boolean => height > width * 1.5;

function read(): Partial<Guides> {
  try {
    const saved = JSON.parse(localStorage.getItem(place) ?? '{}') as Partial<Guides>;
    return saved.zone && saved.zone in safeZones ? saved : {};
  } catch {
    return {};
  }
}
