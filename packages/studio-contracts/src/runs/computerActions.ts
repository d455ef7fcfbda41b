/*
 * Brings the many ways in which agents write a computer action into one tool name with its
 * arguments. readStep takes a raw batch step of any shape, finds the tool in it, replaces an alias
 * and hands the pair to normaliseAction, which settles what is a click, a key press or typing.
 * What cannot be read comes back with a null tool instead of an exception, so a caller has to
 * handle null as well as the empty name of a pure wait.
 */
import { keyNames, namedCharacters, reservedKeys, toolAliases } from './computerWords.data.ts';

export type Args = Record<string, unknown>;
export type Action = [tool: string, args: Args];

/** One step of a batch. `tool` is null where it cannot be read, and empty where it only waits. */
interface ComputerStep {
  tool: string | null;
  args: Args;
  waitFor?: Args;
  expects: Args[];
}

export const isArgs = (value: unknown): value is Args =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const plainKey = (key: string) => key.toLowerCase().replaceAll(/[\s_-]/g, '');
export const hasModifiers = ({ modifiers }: Args) =>
  Array.isArray(modifiers) ? modifiers.length > 0 : Boolean(modifiers);

/** One form for the many in which agents ask for the same thing. */
export function normaliseAction(tool: string, args: Args): Action {
  // The spread comes last, so a count that the agent gave wins over 3.
  if (tool.toLowerCase() === 'triple_click') return ['click', { count: 3, ...args }];
  if (keyNames.has(plainKey(tool))) return ['press_key', { ...args, key: tool }];
  const { keys, key, ...others } = args;
  const [only, second] = Array.isArray(keys) ? (keys as unknown[]) : [keys];
  // One key is no combination: ["a"] goes on as press_key and ends as typing. The text "ctrl+c"
  // stays a hotkey, but within a list "+" is the key itself.
  if (
    tool === 'hotkey' &&
    typeof only === 'string' &&
    second === undefined &&
    (Array.isArray(keys) || !only.includes('+'))
  )
    return normaliseAction('press_key', { ...others, key: only });
  if (tool !== 'press_key' || typeof key !== 'string' || hasModifiers(args)) return [tool, args];
  // A single visible character types itself and "comma" types ",", while "Enter" is neither and
  // remains a key press.
  const text = /^\P{C}$/u.test(key) ? key : namedCharacters.get(plainKey(key));
  const { modifiers: _none, ...rest } = others;
  return text === undefined ? [tool, args] : ['type_text', { ...rest, text }];
}

const elementKeys = ['element_token', 'element_index', 'role', 'name', 'label', 'x'];

/** Either `{ tool, args }` or `{ TOOL: args }`. */
export function readStep(raw: unknown): ComputerStep {
  const step = isArgs(raw) ? raw : {};
  const waits = {
    ...(isArgs(step.wait_for) && { waitFor: step.wait_for }),
    expects: [step.expect].flat().filter(isArgs),
  };
  const unreadable = { tool: null, args: step, ...waits };
  const hasTool = step.tool !== undefined;
  // Finds a tool written as a key, as in `{ click: { x: 1 } }`. Null values do not count, nor do
  // empty objects beside an explicit `tool`; a second candidate makes the step unreadable.
  const [named, another] = Object.entries(step).filter(
    ([key, value]) =>
      !reservedKeys.has(key) &&
      (value ?? undefined) !== undefined &&
      !(hasTool && isArgs(value) && !Object.keys(value).length),
  );
  if (another || (named && (hasTool || step.args !== undefined))) return unreadable;
  const [name, args = {}] = named ?? [step.tool, step.args];
  if (name === undefined)
    return step.args === undefined && (waits.waitFor || waits.expects.length)
      ? { tool: '', args: {}, ...waits }
      : unreadable;
  if (typeof name !== 'string' || !isArgs(args)) return unreadable;
  // A press that names an element but no key is a click: `{ press: { name: "Save" } }` becomes
  // click, before the alias could make it press_key.
  const isClick = name === 'press' && args.key === undefined && elementKeys.some((key) => args[key] !== undefined);
  const [tool, given] = normaliseAction(isClick ? 'click' : (toolAliases.get(name) ?? name), args);
  return { tool, args: given, ...waits };
}
