/*
 * Tells people in words what a call that drives the computer does, and on which window each step
 * of a batch acts. Names and arguments are normalised before verbs and object are looked up, so
 * calls that are written differently read alike. callWords sums a batch up in one phrase through
 * batchWords, which calls it back with the step that tells most, whereas callSteps gives every
 * step its own line. callSteps carries the current window from step to step, so the order of the
 * steps matters.
 */
import { type Args, hasModifiers, normaliseAction, plainKey, readStep } from './computerActions.ts';
import {
  computerVerbs,
  desktopTools,
  hiddenArguments,
  keyNames,
  readingVerbs,
  screenshotVerbs,
  toolAliases,
  usualVerbs,
  type Verbs,
} from './computerWords.data.ts';

/**
 * stepLine compares with this text, to show the raw arguments instead when the keys of a hotkey
 * could not be read.
 */
const anyKeys = 'a shortcut';

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);
/**
 * Forty characters stay whole; of 41, the first 39 and an ellipsis are left.
 */
const shortened = (text: string) => (text ? `“${text.length > 40 ? `${text.slice(0, 39)}…` : text}”` : '');
/**
 * A plus separates only if something follows it, so "ctrl++" is Ctrl and the plus key.
 * "ctrl+page_down" becomes "Ctrl+Page Down", and whatever is not text drops out.
 */
const combination = (...keys: unknown[]) =>
  keys
    .flat()
    .flatMap((key) => textOf(key).split(/\+(?=.)/))
    .filter(Boolean)
    .map((key) => keyNames.get(plainKey(key)) ?? capital(key))
    .join('+');

function objectWords(tool: string, args: Args): string {
  if (/^(?:double_|right_)?click$/.test(tool)) return textOf(args.name) || textOf(args.text);
  if (tool === 'type_text') return shortened(textOf(args.text));
  if (tool === 'press_key') return combination(args.modifiers, args.key);
  if (tool === 'hotkey') return combination(args.keys) || anyKeys;
  // The last piece of the bundle id serves as the name: "org.sample.notes" gives "Notes".
  if (tool === 'launch_app') return capital(textOf(args.bundle_id).split('.').at(-1)!) || textOf(args.name) || 'an app';
  return (tool === 'wait_for' || tool === 'expect') && textOf(args.text) ? `for ${shortened(textOf(args.text))}` : '';
}

/** The action behind an agent's name for a tool; nothing for a tool that does not drive the computer. */
export const computerAction = (tool: string): string | undefined => /^mcp__[^_]*_?computer.*?__(.+)$/.exec(tool)?.[1];

/** What a call that drives the computer does, and to what. */
export function callWords(name: string, given: Args): { verbs: Verbs; what: string } {
  // The alias goes first, because normaliseAction knows only the usual names: "key" with "a"
  // becomes press_key and then type_text.
  const [tool, args] = normaliseAction(toolAliases.get(name) ?? name, given);
  if (tool === 'run_actions') return batchWords(Array.isArray(args.steps) ? args.steps : []);
  if (tool === 'get_window_state' && args.include_screenshot === false) return { verbs: readingVerbs, what: '' };
  const own = capital(tool.replaceAll('_', ' '));
  const other: Verbs = tool.includes('screenshot') ? screenshotVerbs : tool ? [own, `Used ${own}`] : usualVerbs;
  return { verbs: computerVerbs.get(tool) ?? other, what: objectWords(tool, args) };
}

function batchWords(raw: readonly unknown[]): ReturnType<typeof callWords> {
  const steps = raw.map(readStep);
  const letters = steps.map(({ tool, args }) => (tool === 'type_text' ? textOf(args.text) : ''));
  // Typing "h" and then "i" is told as typing “hi”. Any step that does not type exactly one
  // character leaves text that fails the test, and the batch is told by a single step.
  if (steps.length > 1 && letters.every((letter) => /^.$/u.test(letter)))
    return callWords('type_text', { text: letters.join('') });
  // Agents press it first, to close whatever may be open.
  const first = steps.find(
    ({ tool, args }) => tool !== 'press_key' || !/^esc(?:ape)?$/i.test(textOf(args.key)) || hasModifiers(args),
  );
  return first?.tool === '' ? waitWords(first) : callWords(first?.tool ?? '', first?.args ?? {});
}

/**
 * An empty tool from readStep comes with a wait or at least one expectation; the wait is told
 * first.
 */
const waitWords = ({ waitFor, expects }: ReturnType<typeof readStep>) =>
  waitFor ? callWords('wait_for', waitFor) : callWords('expect', expects[0] ?? {});

/** One step in full, for the person who is asked to allow it: what it types is never shortened. */
export function stepLine(tool: string, args: Args): string {
  const { verbs, what } = callWords(tool, args);
  const [label] = verbs;
  // Taken from the arguments and not from `what`, which objectWords has cut to 40 characters.
  const typed = tool === 'type_text' ? args.text : tool === 'set_value' ? args.value : undefined;
  if (typed !== undefined) {
    // Line breaks turn into a visible sign, so the step stays on one line; a value that is not
    // text is shown as JSON.
    const text = (typeof typed === 'string' ? typed : JSON.stringify(typed))
      .replaceAll(/\r\n|\r|\n/g, ' ↵ ')
      .replace(/ $/, '');
    return `${label}${tool === 'set_value' ? ' with' : ''} “${text}”`;
  }
  // The object's words come before coordinates, and coordinates before the remaining arguments: a
  // click with only x 10 and y 20 reads "Clicking at 10, 20".
  if (what && what !== anyKeys) return `${label} ${what}`;
  if (typeof args.x === 'number' && typeof args.y === 'number') return `${label} at ${args.x}, ${args.y}`;
  const shown = Object.entries(args).filter(([key]) => !hiddenArguments.has(key));
  return shown.length ? `${label} ${JSON.stringify(Object.fromEntries(shown))}` : label;
}

/** A window; empty where a step acts on something that cannot be told from here; null where it acts on nothing. */
type Target = { pid?: number; window_id?: number } | null;

/**
 * The order of the tests decides: process and window ids, then the token, the scope, and last an
 * index or target. Callers chain the result with `??`, so null passes on to the next source, while
 * an empty object stops there and says that the window is unknown.
 */
function targetOf(args: Args | undefined, lookUp: (token: string) => Target | undefined, tool = ''): Target {
  const { pid, window_id: window, element_token: token, element_index: index, scope, target } = args ?? {};
  // Both ids must be whole numbers; one alone gives the empty target.
  if (pid !== undefined || window !== undefined)
    return Number.isInteger(pid) && Number.isInteger(window) ? { pid: Number(pid), window_id: Number(window) } : {};
  if (typeof token === 'string') return lookUp(token) ?? {};
  if (scope === 'desktop') return desktopTools.has(tool) ? {} : null;
  return target === undefined && index === undefined ? null : {};
}

/** Every step of a batch with the window that it acts on; a step that names none stays with the one before it. */
export function callSteps(call: Args, lookUp: (token: string) => Target | undefined) {
  // A window named on the call itself holds until a step names another.
  let current = targetOf(call, lookUp);
  return (Array.isArray(call.steps) ? call.steps : []).map((raw: unknown) => {
    const step = readStep(raw);
    const { tool, args, waitFor, expects } = step;
    if (tool === null) return { tool, words: `Unreadable step ${JSON.stringify(raw)}`, target: current };
    // Steps that only look are told with their own window but leave `current` alone, so a later
    // click that names none stays with the window before the look.
    if (/screenshot|^list_|^get_|^check_/.test(tool))
      return { tool, words: stepLine(tool, args), target: targetOf(args, lookUp) ?? current };
    // The action's own window counts first, then that of its wait, then the one carried along.
    current = targetOf(args, lookUp, tool) ?? targetOf(waitFor, lookUp) ?? current;
    if (tool === '') {
      const { verbs, what } = waitWords(step);
      // Where an expectation looks counts for this step alone and is not carried on. An empty
      // target is truthy, so it counts as found too.
      const expected = expects.map((one) => targetOf(one, lookUp)).find(Boolean);
      return { tool, words: `${verbs[0]} ${what}`.trim(), target: expected ?? current };
    }
    // The step's own delivery mode wins over that of the whole call.
    const inFront = (args.delivery_mode ?? call.delivery_mode) === 'foreground';
    return { tool, words: `${stepLine(tool, args)}${inFront ? ' (in front)' : ''}`, target: current };
  });
}
