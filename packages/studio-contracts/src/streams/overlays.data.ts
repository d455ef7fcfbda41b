/** The cards that stand over a clip for its first seconds. */
export interface OverlayEntry {
  id: string;
  family: 'A' | 'B' | 'C' | 'D' | 'basic';
  /** Between camera and game, or low in a picture without a camera. */
  slot: 'seam' | 'lower';
  name: string;
}

export const BASIC = 'basic';

export const CATALOG: readonly OverlayEntry[] = [
  { id: 'A1', family: 'A', slot: 'seam', name: 'Headline' },
  { id: 'A2', family: 'A', slot: 'seam', name: 'Underlined' },
  { id: 'A3', family: 'A', slot: 'lower', name: 'Low headline' },
  { id: 'B1', family: 'B', slot: 'seam', name: 'Paper' },
  { id: 'B2', family: 'B', slot: 'seam', name: 'Marker' },
  { id: 'B3', family: 'B', slot: 'lower', name: 'Low paper' },
  { id: 'C1', family: 'C', slot: 'seam', name: 'Colour' },
  { id: 'C2', family: 'C', slot: 'seam', name: 'Two tapes' },
  { id: 'C3', family: 'C', slot: 'lower', name: 'Low colour' },
  { id: 'D1', family: 'D', slot: 'seam', name: 'Panel' },
  { id: 'D2', family: 'D', slot: 'seam', name: 'LIVE Alert' },
  { id: 'D3', family: 'D', slot: 'seam', name: 'Play' },
  { id: 'D4', family: 'D', slot: 'seam', name: 'Terminal' },
  { id: 'D5', family: 'D', slot: 'seam', name: 'Corners' },
  { id: 'D6', family: 'D', slot: 'seam', name: 'Letterbox' },
  { id: BASIC, family: 'basic', slot: 'seam', name: 'Plain' },
];

/** What takes the place of a card that needs a camera. */
export const LOWER_OF: Partial<Record<OverlayEntry['family'], string>> = { A: 'A3', B: 'B3', C: 'C3' };

/** "auto", or the id of a card that there is. */
export const overlayChoiceOf = (stored: unknown): string => CATALOG.find(({ id }) => id === stored)?.id ?? 'auto';
