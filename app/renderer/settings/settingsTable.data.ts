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
} satisfies Record<string, SettingWords>;

export type SettingKey = keyof typeof settingsTable;

export const settingWords = (key: SettingKey): SettingWords => settingsTable[key];
