import type { Seconds } from '../units.ts';

/** How an episode goes from camera to camera. */
export interface CutStyle {
  label: string;
  /** What the person reads below the choice. */
  note: string;
  /** To whoever talks; else one camera shows the whole episode. */
  speakerCuts: boolean;
  /** The camera would rather stay with the person who talks most. */
  favorLead?: true;
  /** A shot that is longer looks away once in between. */
  maxShot: Seconds;
  /** For how long it looks away. */
  awayShot: Seconds;
  /** Nothing is shown for less: a short answer is heard, not seen. */
  minShot: Seconds;
  /** How long the blend over a cut lasts at most. */
  joinSpan: Seconds;
  /** How far a face may have moved from one side of a cut to the other, in widths of it: further, and the cut stays hard. */
  joinGate: number;
}

/** Lengths are those of filmed talks: under two seconds a shot is a cut-in, over half a minute it is a photograph. */
export const cutStyles = {
  calm: {
    label: 'Calm',
    note: 'Stays with whoever has the word. Short answers are heard, not shown.',
    speakerCuts: true,
    maxShot: 45,
    awayShot: 6,
    minShot: 4.5,
    joinSpan: 0.4,
    joinGate: 0.35,
  },
  'speaker-cuts': {
    label: 'Even',
    note: 'To whoever talks, wide when two talk at once or everybody laughs.',
    speakerCuts: true,
    maxShot: 24,
    awayShot: 4,
    minShot: 2.4,
    joinSpan: 0.32,
    joinGate: 0.42,
  },
  quick: {
    label: 'Quick',
    note: 'Goes along with every answer, and looks at who listens.',
    speakerCuts: true,
    maxShot: 11,
    awayShot: 2.4,
    minShot: 1.3,
    joinSpan: 0.24,
    joinGate: 0.48,
  },
  guest: {
    label: 'Guest',
    note: 'Stays with the person who talks most. The others are seen when they ask.',
    speakerCuts: true,
    favorLead: true,
    maxShot: 32,
    awayShot: 4,
    minShot: 3,
    joinSpan: 0.32,
    joinGate: 0.42,
  },
  'one-shot': {
    label: 'Wide',
    note: 'One camera from the first word to the last.',
    speakerCuts: false,
    maxShot: Infinity,
    awayShot: 0,
    minShot: 0,
    joinSpan: 0.4,
    joinGate: 0.35,
  },
} satisfies Record<string, CutStyle>;

export type CutStyleName = keyof typeof cutStyles;

export const usualStyle = 'speaker-cuts' satisfies CutStyleName;

/** Nothing for a name that the table does not have. */
export const cutStyleOf = (name: string): CutStyle | undefined =>
  Object.hasOwn(cutStyles, name) ? cutStyles[name as CutStyleName] : undefined;
