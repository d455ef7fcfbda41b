import type { Seconds } from '../units.ts';

interface Choice {
  label: string;
  /** What the person reads below the choice. */
  note: string;
}

export interface SilenceSetting extends Choice {
  /** The longest pause that stays; none: all do. */
  max?: Seconds;
  /** What is left of a longer one. Well below `max`: a cut that takes a tenth of a second out is not worth its jump. */
  left?: Seconds;
}

/** From the loosest to the tightest. People who take turns wait half a second; that is no pause. */
export const silenceSettings = {
  off: { label: 'Keep', note: 'Pauses stay as they were.' },
  faster: { label: 'Shorter', note: 'None longer than 1.2 s.', max: 1.2, left: 0.75 },
  tight: { label: 'Tight', note: 'None longer than 0.7 s.', max: 0.7, left: 0.45 },
} satisfies Record<string, SilenceSetting>;

export type SilenceName = keyof typeof silenceSettings;

export const usualSilence = 'faster' satisfies SilenceName;

export const silenceSettingOf = (name: string): SilenceSetting | undefined =>
  Object.hasOwn(silenceSettings, name) ? silenceSettings[name as SilenceName] : undefined;

/** False starts are cut with either of the last two. */
export const fillerSettings = {
  off: { label: 'Keep', note: 'Every word stays.' },
  mute: { label: 'Mute', note: 'Silent, while the picture runs on. False starts are cut.' },
  cut: { label: 'Cut', note: 'Out of picture and sound, with false starts.' },
} satisfies Record<string, Choice>;

export const noiseSettings = {
  keep: { label: 'As recorded', note: 'The room is heard as it was.' },
  clean: { label: 'Clean', note: 'The room’s hum and hiss go, the voices stay.' },
} satisfies Record<string, Choice>;

export const productionSettings = {
  keep: { label: 'Keep', note: 'Talk about the recording itself stays.' },
  cut: { label: 'Cut', note: 'Sound checks, “shall we start” and “that’s it” go.' },
} satisfies Record<string, Choice>;

/** What somebody who has chosen nothing gets. */
export const usualSettings = {
  silence: usualSilence,
  fillers: 'cut',
  noise: 'keep',
  production: 'cut',
} as const;
