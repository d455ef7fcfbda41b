/** Where a graphic stands in the picture; two in one place would cover each other. */
export type GraphicZone = 'lower third' | 'upper part' | 'whole picture';

interface KindFacts {
  label: string;
  zone: GraphicZone;
  /** The app has a template for it. */
  isDrawn: boolean;
  /** Its words must be said between the words that it belongs to. */
  isSaid: boolean;
  /** The fewest and the most words of its text. */
  words?: readonly [number, number];
}

export const graphicKinds = {
  name: { label: 'Names', zone: 'lower third', isDrawn: true, isSaid: false },
  title: { label: 'Titles', zone: 'upper part', isDrawn: true, isSaid: true, words: [1, 7] },
  figure: { label: 'Figures', zone: 'lower third', isDrawn: true, isSaid: true, words: [1, 3] },
  quote: { label: 'Quotes', zone: 'upper part', isDrawn: true, isSaid: true, words: [4, 24] },
  list: { label: 'Lists', zone: 'lower third', isDrawn: true, isSaid: true },
  chart: { label: 'Charts', zone: 'upper part', isDrawn: true, isSaid: true },
  chapter: { label: 'Chapters', zone: 'upper part', isDrawn: true, isSaid: false, words: [1, 7] },
  behind: { label: 'Words behind people', zone: 'whole picture', isDrawn: false, isSaid: true, words: [1, 3] },
  broll: { label: 'Pictures', zone: 'upper part', isDrawn: false, isSaid: false },
} as const satisfies Record<string, KindFacts>;

export type GraphicKind = keyof typeof graphicKinds;

interface RegisterFacts {
  label: string;
  /** Seconds that a graphic stays after its last word, and its place free. */
  minHold: number;
  /** Seconds of its way in and out. */
  enter: number;
  exit: number;
  /** More in a minute of the cut are too many. */
  perMinute: number;
}

/** The pace at which graphics come and go. */
export const graphicRegisters = {
  calm: { label: 'Calm', minHold: 1.8, enter: 0.9, exit: 0.6, perMinute: 1.5 },
  steady: { label: 'Steady', minHold: 1.2, enter: 0.7, exit: 0.45, perMinute: 2.5 },
  lively: { label: 'Lively', minHold: 0.7, enter: 0.5, exit: 0.3, perMinute: 4 },
} as const satisfies Record<string, RegisterFacts>;

export type GraphicRegister = keyof typeof graphicRegisters;

export const listItems = { fewest: 2, most: 4, words: 5 } as const;
