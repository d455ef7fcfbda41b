/*
 * Holds the table of tools offered in the composer, and finds one by its id. composerTools filters
 * the table by flags and by what the agent can do without sorting it, so the order here is the
 * order offered. pickTool then acts on the chosen entry: one with `app` opens a picker, while most
 * others go into the message as a token of id, name and, where there is one, length.
 */
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** A tool that a message can carry. */
export interface Ability {
  /**
   * Also the key into `offered` in composerTools, where an id without an entry, such as 'length'
   * or 'ai-assets', is let through. pickTool looks for 'omni-reference' and composerTools for
   * 'computer-use' by id, so renaming one means changing it there too.
   */
  id: string;
  /**
   * Searched by matchTools together with the id, from the start of a word: "foot" finds "Edit
   * footage", and "omni" finds "Reference video" through its id.
   */
  name: string;
  icon: IconName;
  line: string;
  /** The agent loads the skill of this name for it. */
  skill?: string;
  /** It opens this instead of going into the message. */
  app?: 'brand-kit' | 'voice-picker';
  /** Whole seconds; `seconds` until the person says otherwise. */
  length?: { min: Seconds; max: Seconds; seconds: Seconds };
  /** What the agent reads for it. */
  words?: (seconds: Seconds | undefined) => string;
  /** Offered when the words ask for it. */
  nudge?: { asked: RegExp; title: string; line: string; use: string };
}

/**
 * `satisfies` checks the entries against Ability; the cast then widens the array, so that code can
 * read optional fields such as `skill` on any entry.
 */
export const abilities = [
  {
    id: 'storyboard',
    name: 'Storyboard',
    icon: 'storyboard',
    line: 'See the plan, scene by scene, before anything is built',
    words: () => 'Write a storyboard first, and wait for my word before you build it.',
  },
  {
    id: 'length',
    name: 'Length',
    icon: 'clock',
    line: 'Say how long the film should be',
    length: { min: 5, max: 180, seconds: 30 },
    // The default serves a call without a length and repeats `length.seconds` above, so change
    // both together. A call with 45 gives "Make the video 45 seconds long."
    words: (seconds = 30) => `Make the video ${seconds} seconds long.`,
  },
  {
    id: 'podcast',
    name: 'Podcast',
    icon: 'microphone',
    line: 'Cut an episode from its recordings',
    words: () =>
      'Edit the recordings as a podcast episode: show who speaks, and cut silences, filler words and false starts.',
    nudge: {
      asked: /\bpodcast\b/i,
      title: 'Editing a podcast?',
      line: 'The Podcast tool cuts an episode from its recordings.',
      use: 'Use Podcast',
    },
  },
  {
    id: 'edit-footage',
    name: 'Edit footage',
    icon: 'scissors',
    line: 'Tighten what you have filmed',
    words: () => 'Edit my own footage: keep the best takes, cut pauses and retakes, and add captions.',
    nudge: {
      asked: /\b(?:edit|cut|trim|tighten)\b.{0,24}\b(?:my|our)\b.{0,16}\b(?:footage|recording|vlog|interview)\b/i,
      title: 'Editing your own footage?',
      line: 'Edit footage keeps the best takes and cuts the pauses.',
      use: 'Use Edit footage',
    },
  },
  {
    id: 'side-quest',
    name: 'Side quest',
    icon: 'branch',
    line: 'Try something beside the film, which stays as it is',
    words: () => 'Try this in a new composition of its own, and leave the video as it is.',
  },
  {
    id: 'omni-reference',
    name: 'Reference video',
    icon: 'remix',
    line: 'Make a film the way another one is made',
    skill: 'viral-clone',
    // Names the skill in plain words, so it has to agree with `skill` above.
    words: () => 'Remake the reference video with my own subject, as the viral-clone skill says.',
    nudge: {
      asked: /\b(?:like|copy|recreate|remake|replicate)\b.{0,12}\bthis (?:video|reel|clip|ad)\b/i,
      title: 'Following another video?',
      line: 'Zibbo watches it, then makes yours the same way.',
      use: 'Use Reference video',
    },
  },
  {
    id: 'ai-assets',
    name: 'Generated assets',
    icon: 'image',
    line: 'Let the agent make the pictures and sound it lacks',
    words: () => 'Generate the pictures, video and sound that are needed and that the project lacks.',
  },
  { id: 'brand-kit', name: 'Brand kit', icon: 'palette', line: 'Your colours, type and logo', app: 'brand-kit' },
  { id: 'voice', name: 'Voice', icon: 'wave', line: 'Choose who speaks', app: 'voice-picker' },
  {
    id: 'computer-use',
    name: 'Computer use',
    icon: 'select',
    line: 'Let the agent work your other programs, and film them',
    words: () => 'Use my computer for this where you need to.',
  },
] satisfies Ability[] as Ability[];

/**
 * Searches the whole table, whatever the flags say, and gives undefined for an id that is not in
 * it.
 */
export const abilityById = (id: string): Ability | undefined => abilities.find((ability) => ability.id === id);
