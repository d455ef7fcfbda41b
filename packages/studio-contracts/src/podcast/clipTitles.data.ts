/** How the title of an upright clip looks. Sizes are pixels of a picture that is 1920 high. */
export interface ClipTitleStyle {
  label: string;
  /** A file of `clip-title-fonts`. */
  font: 'Anton-Regular' | 'InterTight-900' | 'InstrumentSerif-Italic';
  max: number;
  min: number;
  /** Width of a letter, as a share of the size. */
  em: number;
  lineHeight: number;
  /** Room at the sides, and what the card needs besides its lines. */
  pad: number;
  extra: number;
  caps?: true;
  color: string;
  /** Behind the words. */
  ground?: string;
}

export const clipTitleStyles = {
  plain: {
    ...{ label: 'Plain', font: 'InterTight-900', max: 68, min: 44, em: 0.54, lineHeight: 1.12, pad: 90, extra: 0 },
    color: '#ffffff',
  },
  poster: {
    ...{ label: 'Poster', font: 'Anton-Regular', max: 168, min: 72, em: 0.47, lineHeight: 1.04, pad: 70, extra: 0 },
    ...{ caps: true, color: '#ffffff' },
  },
  card: {
    ...{ label: 'Card', font: 'InterTight-900', max: 96, min: 52, em: 0.55, lineHeight: 1.08, pad: 120, extra: 72 },
    ...{ color: '#14130f', ground: '#fffdf6' },
  },
  note: {
    ...{
      label: 'Note',
      font: 'InstrumentSerif-Italic',
      max: 132,
      min: 64,
      em: 0.42,
      lineHeight: 1.02,
      pad: 90,
      extra: 0,
    },
    color: '#fff4d6',
  },
} satisfies Record<string, ClipTitleStyle>;

export const clipTitleStyleOf = (id: string | undefined): ClipTitleStyle =>
  id !== undefined && Object.hasOwn(clipTitleStyles, id)
    ? clipTitleStyles[id as keyof typeof clipTitleStyles]
    : clipTitleStyles.plain;
