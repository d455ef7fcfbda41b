import type { IconName } from '@vantora/kit/icons/icons.data.ts';

export type AssetKind = 'person' | 'product' | 'voice' | 'music' | 'brand' | 'other';

interface Asset {
  name: string;
  hint: string;
  /** While nothing is chosen. */
  empty: string;
  icon: IconName;
  /** The `kind` of its slots. */
  takes: string;
}

/** What the person can bring into a remix, in the order of the menu. */
export const assets: Record<AssetKind, Asset> = {
  person: {
    name: 'Person',
    hint: 'A photo of who is in it',
    empty: 'No photo yet',
    icon: 'person',
    takes: 'image',
  },
  product: {
    name: 'Product',
    hint: 'A photo of what it shows',
    empty: 'No photo yet',
    icon: 'image',
    takes: 'image',
  },
  voice: {
    name: 'Voice',
    hint: 'A recording of who speaks',
    empty: 'No recording yet',
    icon: 'microphone',
    takes: 'audio',
  },
  music: { name: 'Music', hint: 'The track under it', empty: 'No track yet', icon: 'music', takes: 'audio' },
  brand: {
    name: 'Brand',
    hint: 'From a website or a design spec',
    empty: 'No brand yet',
    icon: 'palette',
    takes: 'file',
  },
  other: { name: 'Other', hint: 'Anything else, in words', empty: 'Not said yet', icon: 'edit', takes: 'text' },
};

/** On the buttons of a slot that takes files, by its `kind`. */
export const fileNouns: Record<string, string> = { image: 'photo', audio: 'recording', video: 'video', file: 'file' };

/** Keys with a meaning of their own. */
export const REFERENCE_SLOT = 'reference';
export const SITE_SLOT = 'site';

export const slotTips: Record<string, string> = { 'talking-head': 'One person who looks into the camera works best.' };

export interface GapChoice {
  id: string;
  label: string;
  /** What the agent reads; what was typed or chosen follows it. */
  sent: string;
  input?: { kind: 'text' | 'image'; placeholder: string };
}

export interface Gap {
  name: string;
  hint: string;
  /** The first keeps what the reference has. */
  choices: GapChoice[];
}

const keep = (sent: string): GapChoice => ({ id: 'keep', label: 'As in the reference', sent });
const typed = (id: string, label: string, sent: string, placeholder: string): GapChoice => ({
  id,
  label,
  sent,
  input: { kind: 'text', placeholder },
});
const photo = (label: string, sent: string): GapChoice => ({
  id: 'photo',
  label,
  sent,
  input: { kind: 'image', placeholder: 'add a photo' },
});

/** The sides of a reference video that a remix can change. The key of a gap's slot is "viral-" and its own. */
export const gaps: Record<string, Gap> = {
  subject: {
    name: 'Subject',
    hint: 'Who or what is on screen',
    choices: [
      keep('the same kind of subject'),
      photo('From my photo', 'with the subject of'),
      typed('describe', 'I’ll describe it', 'with this subject:', 'A baker at her oven'),
    ],
  },
  words: {
    name: 'Words',
    hint: 'What is said and written',
    choices: [
      keep('the same way of wording'),
      typed('topic', 'On my topic', 'with words about', 'Our winter timetable'),
      typed('script', 'My own script', 'with exactly this script:', 'Paste or write the script'),
    ],
  },
  setting: {
    name: 'Setting',
    hint: 'Where it takes place',
    choices: [
      keep('the same kind of setting'),
      photo('From my photo', 'set in the place of'),
      typed('describe', 'I’ll describe it', 'set in', 'A harbour at dawn'),
    ],
  },
  sound: {
    name: 'Sound',
    hint: 'Music and effects',
    choices: [keep('the same kind of sound'), { id: 'none', label: 'No music', sent: 'without music' }],
  },
  other: {
    name: 'Anything else',
    hint: 'One more change',
    choices: [typed('own', 'In my own words', 'and also:', 'What else should be different?')],
  },
};

/** Said to stay as they are when the prompt has no slot for them. */
export const keptGaps = ['setting', 'sound'];
/** Without a slot for one of these the agent could take the reference's own content. */
export const noteGaps = ['subject', 'words'];
export const remixNote = ' Do not reuse the people, logos or words of the reference.';
