/*
 * Holds the words of the settings rows under one key each, so that a row and the search cannot
 * differ in what they say. `satisfies` checks the entries but keeps their exact keys, from which
 * `SettingKey` is derived. `settingWords` is the way to read an entry with its optional parts. The
 * order of entries matters: within a section the search lists its hits in that order.
 */
import { accountNow } from '../account/accountStore.ts';
import type { SectionId } from './sectionIds.ts';

/**
 * `isOn` is a function because the table is made once at loading, while the bridge and the account
 * are to be asked at each search. Without a hint the search goes by the label alone, and the row
 * shows no second line unless it brings its own.
 */
interface SettingWords {
  section: SectionId;
  label: string;
  hint?: string;
  /** Whether its row is there, in this build and now. */
  isOn?: () => boolean;
}

/** The words of every row, for the row itself and for the search. */
export const settingsTable = {
  skipDistance: {
    section: 'general',
    label: 'Skip distance',
    hint: 'How far Shift with an arrow key takes the playhead.',
  },
  nextRequest: {
    section: 'agent',
    label: 'Next request',
    hint: 'Choose the agent, model and effort used for your next request.',
  },
  agentList: {
    section: 'agent',
    label: 'Your agents',
    hint: 'Install, sign in, update; who pays, and programs of your own.',
  },
  agentAccess: {
    section: 'agent',
    label: 'Agent access',
    hint: 'Auto keeps agents to their project, and they ask for more. With full access they may change any file and run any command on this computer.',
  },
  requestsUnasked: {
    section: 'agent',
    label: 'Run requests of connected agents without asking',
    hint: 'What another program asks for then begins at once, at your cost.',
    // Asks whether the bridge has the method, without calling it. `desktop.agent` itself must
    // exist, as `in` throws on undefined.
    isOn: () => 'setRequestsUnasked' in desktop.agent,
  },
  chatApps: {
    section: 'agent',
    label: 'Chat apps',
    hint: 'Ask for films in Claude Desktop, Codex, Claude Code and others.',
  },
  setup: {
    section: 'general',
    label: 'Set up',
    hint: 'Notifications, project folders: what can still be turned on.',
  },
  forgetGit: {
    section: 'general',
    label: 'Remembered git folders',
    hint: 'Folders that were searched for git settings of other people. Forgotten ones are searched anew.',
  },
  openSource: {
    section: 'general',
    label: 'Open source',
    hint: 'Films are read and written by FFmpeg, and models work on this computer. Each has its own license.',
  },
  mode: { section: 'appearance', label: 'Mode', hint: 'Light, dark, or as the system has it.' },
  accent: {
    section: 'appearance',
    label: 'Accent',
    hint: 'The colour of what is live: the playhead, an agent at work, the button that starts it.',
  },
  account: {
    section: 'account',
    label: 'Zentrik account',
    hint: 'Use your Zentrik account to sign in to Vantora.',
    // Asked anew at each search, so the row can be found as soon as there is an account, with no
    // change to the table.
    isOn: () => accountNow() !== null,
  },
  zentrikKey: {
    section: 'api-key',
    label: 'Zentrik API key',
    hint: 'Pays for clips, pictures, voices and music that Zentrik makes, where your plan does not.',
    // The same condition as for the account row, so the two come and go together.
    isOn: () => accountNow() !== null,
  },
  projectsFolder: { section: 'storage', label: 'Projects folder' },
  freeUpSpace: {
    section: 'storage',
    label: 'Free up space',
    hint: 'Projects that were not opened for long go to the trash.',
    // Without `trash` on the bridge "free up" finds no row, while the section is still found by
    // its own name, "storage".
    isOn: () => 'trash' in desktop.projects,
  },
  diskSpace: { section: 'storage', label: 'Disk space used' },
  cloneVoice: {
    section: 'voices',
    label: 'Clone your voice',
    hint: 'Read aloud, and your films can speak as you do.',
  },
  theme: {
    section: 'appearance',
    label: 'Your theme',
    hint: 'Background, text and accent of your own; copy and import.',
  },
  font: { section: 'appearance', label: 'Font' },
  size: { section: 'appearance', label: 'Size', hint: 'How large Zibbo is while it points at your film.' },
  automaticUpdates: {
    section: 'updates',
    label: 'Update by itself',
    hint: 'When nothing is running. Never in the middle of an export.',
  },
  guideColour: { section: 'appearance', label: 'Colour', hint: 'What Zibbo wears.' },
  guideSkin: { section: 'appearance', label: 'Coat', hint: 'He gets a new one for each stage of the lessons.' },
} satisfies Record<string, SettingWords>;

/**
 * A new entry is a valid key at once, and removing or renaming one makes the type check fail
 * wherever the old key is used.
 */
export type SettingKey = keyof typeof settingsTable;

/**
 * The declared return type matters: it widens the exact entry to `SettingWords`, so callers can
 * read `hint` and `isOn` also where an entry has none.
 */
export const settingWords = (key: SettingKey): SettingWords => settingsTable[key];
