/** While it happens, and after. */
export type Verbs = [now: string, done: string];

/**
 * Looked up with the name that normaliseAction returns, so aliases such as "tap" need no entry. A
 * tool without one is no error: callWords then forms the words from its name. Where objectWords
 * has nothing to add, as for set_value, the verbs name the object themselves.
 */
export const computerVerbs = new Map<string, Verbs>([
  ['click', ['Clicking', 'Clicked']],
  ['double_click', ['Double-clicking', 'Double-clicked']],
  ['right_click', ['Right-clicking', 'Right-clicked']],
  ['type_text', ['Typing', 'Typed']],
  ['press_key', ['Pressing', 'Pressed']],
  ['hotkey', ['Pressing', 'Pressed']],
  ['scroll', ['Scrolling', 'Scrolled']],
  ['drag', ['Dragging', 'Dragged']],
  ['set_value', ['Filling in a field', 'Filled in a field']],
  ['wait_for', ['Waiting', 'Waited']],
  ['expect', ['Checking', 'Checked']],
  ['launch_app', ['Opening', 'Opened']],
  ['bring_to_front', ['Bringing a window to the front', 'Brought a window to the front']],
  ['list_windows', ['Looking at the open windows', 'Looked at the open windows']],
  ['get_window_state', ['Looking at the window', 'Looked at the window']],
  ['get_agent_cursor_state', ['Finding the pointer', 'Found the pointer']],
  ['check_permissions', ['Checking permissions', 'Checked permissions']],
  ['start_recording', ['Starting to record the screen', 'Started to record the screen']],
  ['stop_recording', ['Ending the recording', 'Ended the recording']],
]);

/**
 * For an empty tool name, which callWords gets from a batch without steps, with nothing but Escape
 * presses, or whose first telling step is unreadable.
 */
export const usualVerbs: Verbs = ['Using your computer', 'Used your computer'];
/**
 * For a tool without an entry above whose name contains "screenshot".
 */
export const screenshotVerbs: Verbs = ['Looking at the screen', 'Looked at the screen'];
/**
 * Takes precedence over the entry of get_window_state when `include_screenshot` is exactly false.
 */
export const readingVerbs: Verbs = ['Reading the window', 'Read the window'];

/** What agents call the same things. */
export const toolAliases = new Map([
  ['left_click', 'click'],
  ['tap', 'click'],
  ['type', 'type_text'],
  ['press', 'press_key'],
  ['key', 'press_key'],
  ['shortcut', 'hotkey'],
  ['wait', 'wait_for'],
  ['open_app', 'launch_app'],
]);

/** By their names in small letters, without "_", "-" and blanks. */
export const keyNames = new Map([
  ...[
    'Enter',
    'Return',
    'Escape',
    'Tab',
    'Backspace',
    'Delete',
    'Home',
    'End',
    'Up',
    'Down',
    'Left',
    'Right',
    'Space',
  ].map((name) => [name.toLowerCase(), name] as const),
  ['esc', 'Escape'],
  ['pageup', 'Page Up'],
  ['pagedown', 'Page Down'],
]);

/**
 * Names must be written as plainKey leaves them, in small letters without blanks, "_" or "-", or
 * they are never found: "Question Mark" is looked up as "questionmark". A press of such a key
 * without modifiers becomes typing of the character.
 */
export const namedCharacters = new Map(
  Object.entries({
    ...{ comma: ',', period: '.', dot: '.', slash: '/', backslash: '\\', minus: '-', plus: '+', equal: '=' },
    ...{ semicolon: ';', colon: ':', underscore: '_', at: '@', questionmark: '?', exclamationmark: '!' },
  }),
);

/** They say where an action goes, not what it is. */
export const hiddenArguments = new Set([
  'pid',
  'window_id',
  'element_token',
  'element_index',
  'delivery_mode',
  'scope',
  'session',
  'include_screenshot',
]);
/** Keys of a step that name no tool. */
export const reservedKeys = new Set(['tool', 'args', 'wait_for', 'expect', 'note']);
/**
 * With the scope "desktop" these act on a window that cannot be told, so targetOf gives an empty
 * target. For other tools that scope gives null, and callSteps falls back on the window it already
 * has.
 */
export const desktopTools = new Set([
  'click',
  'double_click',
  'right_click',
  'drag',
  'scroll',
  'type_text',
  'press_key',
  'hotkey',
]);
