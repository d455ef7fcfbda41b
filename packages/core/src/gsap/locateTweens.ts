/** Finds the timeline of a script and the calls that put tweens on it. */
import { parse, type AnyNode, type CallExpression, type Program } from 'acorn';
import { ancestor } from 'acorn-walk';
import { readDeclarations, type Declarations } from './declarations.ts';
import { evaluateLiteralNode, isNamed, keyOf } from './evaluate.ts';
import { resolveProxy, resolveTarget } from './targets.ts';
import { PROXY_PREFIX, UNRESOLVED_SELECTOR, type TweenCall, type TweenMethod } from './types.ts';

/**
 * Everything read from one text. `readScript` hands the same object to each caller that asks about
 * the same text, so it must not be changed.
 */
export interface ReadScript {
  script: string;
  ast: Program;
  declarations: Declarations;
  timeline: Timeline;
  calls: TweenCall[];
}

export interface Timeline {
  /** A variable's name, or the text of a member expression such as `window.__timelines["main"]`. */
  name: string;
  /**
   * Decides how `isOnTimeline` compares: a member by its source text, a variable by its name.
   */
  isMember: boolean;
  found: boolean;
  /** How many the script makes, followed or not. */
  count: number;
  /**
   * The range of the declarator or the assignment, without a `const` before it or a semicolon
   * after it.
   */
  declaration?: { start: number; end: number };
  /**
   * The `gsap.timeline()` call itself, even where more calls are chained to it in the same
   * expression.
   */
  creation?: CallExpression;
  /**
   * `durationUnresolved` marks a default duration that is written but whose number cannot be told,
   * as distinct from none at all.
   */
  defaults: { duration?: number; ease?: string; durationUnresolved?: true };
}

export function parseScript(script: string): Program | null {
  // An `import` fails in a script and passes in a module, so the second round catches it. Null
  // follows only when both fail.
  for (const sourceType of ['script', 'module'] as const) {
    try {
      return parse(script, { ecmaVersion: 'latest', sourceType, allowReturnOutsideFunction: true });
    } catch {
      // The text alone does not tell which of the two it is.
    }
  }
  return null;
}

/** One edit asks about the same few texts many times over: what moves, what to change, how to show it. */
const recent = new Map<string, ReadScript | null>();
/**
 * When a seventh text is stored, the first one goes.
 */
const MOST_RECENT = 6;

/**
 * Remembers failures as well: null is stored for a text that cannot be read, and undefined alone
 * means that it is not known. Testing for truth here would parse a broken script again on each
 * question.
 */
export function readScript(script: string): ReadScript | null {
  const known = recent.get(script);
  if (known !== undefined) return known;
  const read = unlessTooDeep(() => readAnew(script));
  recent.set(script, read);
  // A map lists its keys in the order of insertion, so this is the text stored longest ago. Asking
  // for a text again does not make it younger.
  const [oldest] = recent.keys();
  if (recent.size > MOST_RECENT) recent.delete(oldest!);
  return read;
}

/** Tables that hold themselves, and sums of thousands of parts, lead deeper than the stack. */
export function unlessTooDeep<Answer>(read: () => Answer): Answer | null {
  try {
    return read();
  } catch (failure) {
    // A stack that overflows throws a RangeError. Other failures are passed on, so that they do
    // not look like an unreadable script.
    if (failure instanceof RangeError) return null;
    throw failure;
  }
}

/**
 * The order matters: the timeline's defaults need the declarations, and each call is then tested
 * against both.
 */
function readAnew(script: string): ReadScript | null {
  const ast = parseScript(script);
  if (!ast) return null;
  const declarations = readDeclarations(ast);
  const timeline = findTimeline(script, ast, declarations);
  const calls: TweenCall[] = [];
  ancestor(ast, {
    CallExpression(node, _, ancestors) {
      const call = readTweenCall(node, ancestors, script, timeline, declarations);
      if (call) calls.push(call);
    },
  });
  return { script, ast, declarations, timeline, calls: calls.toSorted((a, b) => methodStart(a) - methodStart(b)) };
}

/**
 * Calls of a chain all start at the same place: in `tl.to("#a").to("#b")` both nodes start at 0.
 * The method names stand at 3 and 12, which gives the order in which they are written.
 */
export function methodStart({ node }: TweenCall): number {
  return node.callee.type === 'MemberExpression' ? node.callee.property.start : node.start;
}

function findTimeline(script: string, ast: Program, declarations: Declarations): Timeline {
  const made: { target: AnyNode; call: CallExpression; node: AnyNode }[] = [];
  ancestor(ast, {
    VariableDeclarator(node) {
      const call = timelineCall(node.init);
      if (call) made.push({ target: node.id, call, node });
    },
    AssignmentExpression(node) {
      const call = timelineCall(node.right);
      if (call) made.push({ target: node.left, call, node });
    },
  });
  // Puts them in the order of the text, whatever the order of the walk, since the first one that
  // can be followed is chosen.
  made.sort((a, b) => a.node.start - b.node.start);
  const followed = made.find(({ target }) => target.type === 'Identifier' || isRegistryEntry(target));
  // Without a timeline the name falls back to `tl`, so calls on a `tl` that the script does not
  // make itself are still found.
  if (!followed) return { name: 'tl', isMember: false, found: false, count: made.length, defaults: {} };
  const { target, call, node } = followed;
  return {
    name: script.slice(target.start, target.end),
    isMember: target.type !== 'Identifier',
    found: true,
    count: made.length,
    declaration: { start: node.start, end: node.end },
    creation: call,
    defaults: readDefaults(call, declarations),
  };
}

/** The `gsap.timeline()` that a value is, or that its chain of calls begins with. */
function timelineCall(node: AnyNode | null | undefined): CallExpression | null {
  // Goes down the chain: for `gsap.timeline().to(…)` the outer call is no timeline, but the object
  // it is called on is.
  if (node?.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return null;
  const { object, property } = node.callee;
  return isNamed(object, 'gsap') && isNamed(property, 'timeline') ? node : timelineCall(object);
}

/** `window.__timelines["main"]`, `__timelines.main` and the like, and plain members such as `this.timeline`. */
function isRegistryEntry(node: AnyNode): boolean {
  if (node.type !== 'MemberExpression') return false;
  // A computed key has to be a literal or a plain name; `list[i + 1]` is not followed.
  return !node.computed || node.property.type === 'Literal' || node.property.type === 'Identifier';
}

/**
 * For `{ defaults: { duration: D } }` the number is kept if D can be told, else
 * `durationUnresolved` is set. A missing entry sets neither.
 */
function readDefaults(call: CallExpression, { names }: Declarations): Timeline['defaults'] {
  const options = entryOf(call.arguments[0], 'defaults');
  const duration = entryOf(options, 'duration');
  const seconds = evaluateLiteralNode(duration, names);
  const ease = evaluateLiteralNode(entryOf(options, 'ease'), names);
  return {
    ...(typeof seconds === 'number' ? { duration: seconds } : duration ? { durationUnresolved: true } : {}),
    ...(typeof ease === 'string' ? { ease } : {}),
  };
}

/** The value of an object's entry. */
export function entryOf(node: AnyNode | undefined, name: string): AnyNode | undefined {
  if (node?.type !== 'ObjectExpression') return undefined;
  for (const property of node.properties) {
    if (property.type === 'Property' && keyOf(property) === name) return property.value;
  }
  return undefined;
}

const METHODS: readonly string[] = ['to', 'from', 'fromTo', 'set'] satisfies TweenMethod[];
const isMethod = (name: string): name is TweenMethod => METHODS.includes(name);

function readTweenCall(
  node: CallExpression,
  ancestors: AnyNode[],
  script: string,
  timeline: Timeline,
  declarations: Declarations,
): TweenCall | null {
  const { callee } = node;
  // `tl["to"](…)` is passed over; the method has to be written as a plain name.
  if (callee.type !== 'MemberExpression' || callee.computed || callee.property.type !== 'Identifier') return null;
  const method = callee.property.name;
  if (!isMethod(method)) return null;

  const [targetArg, second, third, fourth] = node.arguments;
  const isText = targetArg?.type === 'Literal' && typeof targetArg.value === 'string';
  // Outside the timeline, `gsap.set` with a selector written as text is the one call that counts.
  const global = isNamed(callee.object, 'gsap') && method === 'set' && isText;
  if (!global && !isOnTimeline(callee.object, script, timeline)) return null;

  // `fromTo` has its starting values before the others, which moves the end values and the
  // position one place on.
  const varsArg = method === 'fromTo' ? third : second;
  const positionArg = method === 'fromTo' ? fourth : third;
  if (!varsArg || !second) return null;
  const target = resolveTarget(targetArg, ancestors, declarations);
  // Asked only where no target was found. If this fails too, the call is still listed, under the
  // selector for unresolved ones.
  const proxy = target ? null : resolveProxy(targetArg, ancestors, declarations);
  // The ancestors are copied because the walker goes on using its own array, which would change
  // after this visit.
  return {
    node,
    ancestors: [...ancestors],
    method,
    selector: target?.selector ?? (proxy ? PROXY_PREFIX + proxy.name : UNRESOLVED_SELECTOR),
    ...(proxy?.declaredAt === undefined ? {} : { proxy: { name: proxy.name, declaredAt: proxy.declaredAt } }),
    selectorPartial: target?.partial ?? false,
    ...(method === 'fromTo' ? { fromArg: second } : {}),
    varsArg,
    ...(positionArg && !global ? { positionArg } : {}),
    global,
  };
}

/** The timeline itself, or a chain of calls that begins at it. */
export function isOnTimeline(object: AnyNode, script: string, { name, isMember, creation }: Timeline): boolean {
  let at = object;
  // Steps from each call to what it is called on, so `tl.to(…).from(…)` leads to `tl`. It has to
  // stop at the creation: in `const tl = gsap.timeline().to(…)` the chain never names `tl`, and
  // going further would end at `gsap`.
  while (at !== creation && at.type === 'CallExpression' && at.callee.type === 'MemberExpression')
    at = at.callee.object;
  if (at === creation) return true;
  return isMember ? script.slice(at.start, at.end) === name : isNamed(at, name);
}
