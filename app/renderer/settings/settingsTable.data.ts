import type { SectionId } from './sectionIds.ts';

interface SettingWords {
  section: SectionId;
  label: string;
  hint?: string;
  /** Whether its row is there, in this build and now. */
  isOn?: () => boolean;
}

/** The words of every row, for the row itself and for the search. */
export const settingsTable = {
  mode: { section: 'appearance', label: 'Mode', hint: 'Light, dark, or as the system has it.' },
  accent: {
    section: 'appearance',
    label: 'Accent',
    hint: 'The colour of what is live: the playhead, an agent at work, the button that starts it.',
  },
  theme: {
    section: 'appearance',
    label: 'Your theme',
    hint: 'Background, text and accent of your own; copy and import.',
  },
  font: { section: 'appearance', label: 'Font' },
  size: { section: 'appearance', label: 'Size', hint: 'How large Zibbo is while it points at your film.' },
  guideColour: { section: 'appearance', label: 'Colour', hint: 'What Zibbo wears.' },
} satisfies Record<string, SettingWords>;

export type SettingKey = keyof typeof settingsTable;

export const settingWords = (key: SettingKey): SettingWords => settingsTable[key];
