import type { Size } from '@vantora/studio-contracts/units.ts';

interface SafeZone {
  label: string;
  /** What the site lays over the film stands outside of it. In pixels of a frame of `width` × `height`. */
  keep?: Size & { top: number; right: number; bottom: number; left: number };
}

const tall = { width: 1080, height: 1920 };

/** Measured on the sites' own screens; they move now and then. */
export const safeZones = {
  none: { label: 'None' },
  standard: { label: 'Safe margins' },
  tiktok: { label: 'TikTok', keep: { ...tall, top: 130, right: 140, bottom: 400, left: 60 } },
  reels: { label: 'Instagram Reels', keep: { ...tall, top: 220, right: 130, bottom: 420, left: 60 } },
  shorts: { label: 'YouTube Shorts', keep: { ...tall, top: 150, right: 190, bottom: 480, left: 48 } },
} as const satisfies Record<string, SafeZone>;

export type SafeZoneId = keyof typeof safeZones;
