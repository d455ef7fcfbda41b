import type { Accent } from '@vantora/studio-contracts/appearance.ts';

/** As the page's tokens have them. */
export const accents: readonly { value: Accent; label: string; color: string }[] = [
  { value: 'mint', label: 'Mint', color: '#3ce6ac' },
  { value: 'lagoon', label: 'Lagoon', color: '#62d2f2' },
  { value: 'sunset', label: 'Sunset', color: '#ff9d66' },
  { value: 'straw', label: 'Straw', color: '#f0cd52' },
  { value: 'heather', label: 'Heather', color: '#c9b0f5' },
];
