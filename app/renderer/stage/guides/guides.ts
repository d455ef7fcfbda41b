/*
 * Keeps the person's guide settings in a store that reads from `localStorage` once, as the module
 * loads, and writes back at each change. The same subscription reports what was switched. As
 * `read` runs during loading, the key and the schema have to stand above the store.
 */
import type { Size } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { create } from 'zustand';
import { track } from '../../frame/reports.ts';
import { safeZones, type SafeZoneId } from './safeZones.data.ts';

const place = 'vna-stage-guides';
export const SPACING = { min: 10, max: 500, step: 10 };

/**
 * Each field falls back by itself: a stored spacing of 5 becomes 100, while the other settings are
 * kept.
 */
const guides = z.object({
  grid: z.boolean().catch(false),
  /** Pixels of the film. */
  spacing: z.number().min(SPACING.min).max(SPACING.max).catch(100),
  rulers: z.boolean().catch(false),
  zone: z.enum(Object.keys(safeZones) as SafeZoneId[]).catch('none'),
});
type Guides = z.infer<typeof guides>;

/** What lies over the picture to measure by. The person's own, for all films. */
export const useGuides = create<Guides>(read);

// Going from the safe margins to a site's zone reports both the margins as disabled and the new
// zone as selected.
useGuides.subscribe((chosen, before) => {
  const switched = {
    grid: [chosen.grid, before.grid],
    rulers: [chosen.rulers, before.rulers],
    safe_margins: [chosen, before].map(({ zone }) => zone === 'standard'),
  };
  for (const [name, [now, was]] of Object.entries(switched))
    if (now !== was) track(`preview_guide_${name}_${now ? 'enabled' : 'disabled'}`);
  if (chosen.zone !== before.zone) track(`preview_safe_zone_${chosen.zone}_selected`);
  try {
    localStorage.setItem(place, JSON.stringify(chosen));
  } catch (failure) {
    console.warn('[guides]', failure);
  }
});

/** The sites with zones of their own show tall films alone. */
export const isTall = ({ height, width }: Size): boolean => height > width * 1.5;

function read(): Guides {
  try {
    return guides.parse(JSON.parse(localStorage.getItem(place) ?? '{}'));
  } catch {
    return guides.parse({});
  }
}
