/** Captions that a speaker can have for themselves. The keys are those of the app's caption looks, and so are the labels. */
export const speakerCaptionStyles = {
  clean: 'Clean',
  soft: 'Soft',
  marker: 'Marker',
  editorial: 'Editorial',
  tech: 'Tech',
  neon: 'Neon',
} as const satisfies Record<string, string>;

/** One for each of eight people. All are read over faces and dark rooms, and told apart without seeing red or green. */
export const speakerCaptionColors = {
  amber: '#ffd166',
  sky: '#7cc7ff',
  coral: '#ff9a86',
  mint: '#8ff0c0',
  lilac: '#cdb4ff',
  rose: '#ffa6d5',
  lime: '#dcf36e',
  sand: '#f1dcb8',
} as const satisfies Record<string, string>;

/** The same on a light ground, where pale colours are not read. */
const shades: Record<keyof typeof speakerCaptionColors, string> = {
  amber: '#8a5a00',
  sky: '#0b5fa5',
  coral: '#b3371f',
  mint: '#0d7048',
  lilac: '#6a3fc4',
  rose: '#b02a72',
  lime: '#5a6600',
  sand: '#75592f',
};
const lightStyles: readonly string[] = ['soft'];

/** As the colour is read in captions of this style. */
export const speakerColorIn = (style: string, color: keyof typeof speakerCaptionColors): string =>
  (lightStyles.includes(style) ? shades : speakerCaptionColors)[color];

/** Of an episode for which nobody has picked one. */
export const usualCaptionStyle = 'clean';

/** Among seats: words of which nobody knows who says them. */
export const unknownSeat = -1;

export const isSpeakerStyle = (value: unknown): value is keyof typeof speakerCaptionStyles =>
  typeof value === 'string' && Object.hasOwn(speakerCaptionStyles, value);
export const isSpeakerColor = (value: unknown): value is keyof typeof speakerCaptionColors =>
  typeof value === 'string' && Object.hasOwn(speakerCaptionColors, value);
