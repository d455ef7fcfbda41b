/** Where an action works. The shortcut editor colours and filters by it. */
export const shortcutScopes = {
  project: 'Everywhere',
  film: 'Player',
  stage: 'Stage',
  timeline: 'Timeline',
  grid: 'Timeline rows',
} as const;
/**
 * The ids, such as 'film', not the texts shown for them. A new scope starts as an entry in
 * `shortcutScopes`; an action that names one missing there does not compile. Scopes do not keep
 * keys apart: giving `split` of the timeline the 'v' of `select` on the stage counts as a
 * conflict.
 */
export type ShortcutScope = keyof typeof shortcutScopes;

/**
 * The shape that `satisfies` checks each entry of `keyActions` against, without widening the
 * entries to it. The two flags are true or absent, so `letter: false` does not compile. They bind
 * the person's own keys as well: `draw` is a `letter`, and 'mod+u' is refused for it. `inPoint`
 * has a bare 'i' as its default but no flag, so it is not held to one letter.
 */
interface KeyAction {
  /**
   * Also names the action when it stands in another's way: `bindingVerdict` gives it as the
   * `owner` where the two cannot swap, as 'Select' when `copy` asks for 'v'. It has to make sense
   * without its scope beside it.
   */
  label: string;
  scope: ShortcutScope;
  /**
   * Modifiers and one key, joined by "+". `mod` is Command on a Mac and Control elsewhere. Write
   * it as `comboText` would, 'mod+shift+d' and not 'Shift+MOD+D', since `swapKeys` compares
   * combinations as plain text. A symbol stands as the character that is typed: '}' and not
   * 'shift+]'. Two actions may not share a default, even in different scopes.
   */
  default: string;
  /** Held or pressed alone, among other tools: one letter without modifiers. */
  letter?: true;
  /** Stands in the app's menu, and works while the person types: never a bare key. */
  menu?: true;
}

/** Every action that the person can give another key, in the order of the shortcut editor. */
export const keyActions = {
  playPause: { label: 'Play or pause', scope: 'film', default: 'Space' },
  playBack: { label: 'Play backwards, again: faster', scope: 'film', default: 'j', letter: true },
  stop: { label: 'Stop', scope: 'film', default: 'k', letter: true },
  playOn: { label: 'Play, again: faster', scope: 'film', default: 'l', letter: true },
  fullscreen: { label: 'Full screen', scope: 'film', default: 'f', letter: true },
  cancel: { label: 'Let go', scope: 'project', default: 'Escape' },
  shortcuts: { label: 'Show shortcuts', scope: 'project', default: '?' },
  newProject: { label: 'New project', scope: 'project', default: 'mod+n', menu: true },
  openFolder: { label: 'Open folder', scope: 'project', default: 'mod+o', menu: true },
  findProject: { label: 'Find a project', scope: 'project', default: 'mod+p', menu: true },
  back: { label: 'Back', scope: 'project', default: 'mod+[', menu: true },
  forward: { label: 'Forward', scope: 'project', default: 'mod+]', menu: true },
  sidebar: { label: 'Show or fold the project list', scope: 'project', default: 'mod+b', menu: true },
  settings: { label: 'Settings', scope: 'project', default: 'mod+,', menu: true },
  copy: { label: 'Copy', scope: 'project', default: 'mod+c' },
  cut: { label: 'Cut', scope: 'project', default: 'mod+x' },
  paste: { label: 'Paste', scope: 'project', default: 'mod+v' },
  duplicate: { label: 'Duplicate', scope: 'project', default: 'mod+d' },
  select: { label: 'Select', scope: 'stage', default: 'v', letter: true },
  comment: { label: 'Comment', scope: 'stage', default: 'c', letter: true },
  draw: { label: 'Draw while held', scope: 'stage', default: 'd', letter: true },
  promptToEdit: { label: 'Prompt to edit', scope: 'stage', default: 'e', letter: true },
  record: { label: 'Record a gesture', scope: 'stage', default: 'r', letter: true },
  bringForward: { label: 'Bring forward', scope: 'stage', default: ']' },
  sendBackward: { label: 'Send backward', scope: 'stage', default: '[' },
  bringToFront: { label: 'Bring to front', scope: 'stage', default: '}' },
  sendToBack: { label: 'Send to back', scope: 'stage', default: '{' },
  split: { label: 'Split at the playhead', scope: 'timeline', default: 's', letter: true },
  razor: { label: 'Razor', scope: 'timeline', default: 'b', letter: true },
  trimStart: { label: 'Trim the start to the playhead', scope: 'timeline', default: 'q', letter: true },
  trimEnd: { label: 'Trim the end to the playhead', scope: 'timeline', default: 'w', letter: true },
  passBefore: { label: 'Change places with the clip before', scope: 'timeline', default: 'shift+q' },
  passAfter: { label: 'Change places with the clip after', scope: 'timeline', default: 'shift+w' },
  selectAll: { label: 'Select all clips', scope: 'timeline', default: 'mod+a' },
  selectHere: { label: 'Select all clips at the playhead', scope: 'timeline', default: 'shift+v' },
  slipBack: { label: 'Show an earlier part of the recording', scope: 'timeline', default: ',' },
  slipOn: { label: 'Show a later part of the recording', scope: 'timeline', default: '.' },
  rollBack: { label: 'Move the cut after the clip one frame back', scope: 'timeline', default: '<' },
  rollOn: { label: 'Move the cut after the clip one frame on', scope: 'timeline', default: '>' },
  inPoint: { label: 'Play from here', scope: 'timeline', default: 'i' },
  outPoint: { label: 'Play up to here', scope: 'timeline', default: 'o' },
  seekToIn: { label: 'Go to the in point', scope: 'timeline', default: 'shift+i' },
  seekToOut: { label: 'Go to the out point', scope: 'timeline', default: 'shift+o' },
  clearInPoint: { label: 'Clear the in point', scope: 'timeline', default: 'alt+i' },
  clearOutPoint: { label: 'Clear the out point', scope: 'timeline', default: 'alt+o' },
  addKeyframe: { label: 'Add a keyframe', scope: 'timeline', default: 'shift+k' },
  audioGain: { label: 'Change the volume', scope: 'timeline', default: 'g', letter: true },
  detachAudio: { label: 'Detach audio', scope: 'timeline', default: 'mod+shift+d' },
  linkToggle: { label: 'Link or unlink clips', scope: 'timeline', default: 'mod+l' },
  deleteLinked: { label: 'Delete this clip only', scope: 'timeline', default: 'alt+Backspace' },
} as const satisfies Record<string, KeyAction>;

/**
 * A union of the exact names, which `as const satisfies` keeps; a plain annotation as a Record
 * would turn it into string. These names are also the keys of the person's own map. Rename one,
 * and a map that still holds the old name is dropped as a whole: { split: 'x', fly: 'y' } leaves
 * even `split` at its default.
 */
export type KeyActionId = keyof typeof keyActions;

/** Keys of the project screen that always do the same. */
export const projectShortcuts = [
  { text: 'mod+z', label: 'Undo' },
  { text: 'mod+shift+z', label: 'Redo' },
  { text: 'ArrowLeft', label: 'One frame back' },
  { text: 'ArrowRight', label: 'One frame on' },
  { text: 'ArrowUp', label: 'The cut before' },
  { text: 'ArrowDown', label: 'The cut after' },
  { text: 'shift+Space', label: 'Play backwards' },
  { text: 'Backspace', label: 'Delete' },
  { text: 'mod+\\', label: 'Show or hide the chat' },
];
/**
 * One reason for the whole list above, whose rows have no `why`; the rows for the stage and the
 * grid each bring their own.
 */
export const projectShortcutsWhy = 'Works the same in every program, so it stays.';

/** Keys of what is chosen on the picture. */
const nudges = 'The arrows with this key always move what is chosen on the picture.';
/**
 * The up arrow stands for the other directions too, as the first label says, so there is no row
 * for each. Shift makes the step ten times as long.
 */
export const stageShortcuts = [
  { text: 'mod+ArrowUp', label: 'Move by a pixel, as with the other arrows', why: nudges },
  { text: 'mod+shift+ArrowUp', label: 'Move by ten pixels', why: nudges },
];

/** Keys inside the timeline's rows. */
const between = 'The arrows always move between rows.';
/**
 * The reason for the rows with Alt; those without it, 'shift+ArrowDown' included, use `between`.
 */
const along = 'With Alt the arrows always take the clip along.';
/**
 * A text is unique within this list but not across lists: 'ArrowUp' is the clip above here and the
 * cut before in `projectShortcuts`. Anything that joins the lists by text alone would lose one of
 * the two. With Alt, adding Shift to the left or right arrow turns a frame into a second.
 */
export const gridShortcuts = [
  { text: 'ArrowUp', label: 'Clip above', why: between },
  { text: 'ArrowDown', label: 'Clip below', why: between },
  { text: 'shift+ArrowDown', label: 'Choose the clip below as well', why: between },
  { text: 'alt+ArrowLeft', label: 'Move the clip one frame back', why: along },
  { text: 'alt+ArrowRight', label: 'Move the clip one frame on', why: along },
  { text: 'alt+shift+ArrowLeft', label: 'Move the clip one second back', why: along },
  { text: 'alt+shift+ArrowRight', label: 'Move the clip one second on', why: along },
  { text: 'alt+ArrowUp', label: 'Move the clip to the row above', why: along },
  { text: 'alt+ArrowDown', label: 'Move the clip to the row below', why: along },
];

/** Combinations that the system takes before the app hears them. */
export const systemCombos = {
  'mod+q': 'quitting',
  'mod+w': 'closing the window',
  'cmd+h': 'hiding the app',
  'cmd+m': 'minimising the window',
  'cmd+Space': 'the system’s search',
};

/** Keys that the keyboard's own way through the page needs. */
export const neededKeys: Record<string, string> = {
  Tab: 'Tab moves from control to control.',
  'shift+Tab': 'Tab moves from control to control.',
  Enter: 'Enter presses what has the focus.',
};
