/** Reads an animation script without running it: for showing its tweens, and for changing them. */
import { ancestor } from 'acorn-walk';
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { namesInside } from './declarations.ts';
import { evaluateLiteralNode } from './evaluate.ts';
import { expandCalls, inOrderOfRunning, type ExpandedCall } from './expandCalls.ts';
import { entryOf, methodStart, readScript, unlessTooDeep, type ReadScript } from './locateTweens.ts';
import { readLabels, resolveStarts, type GsapLabel } from './positions.ts';
import { isHold, readTween } from './readTween.ts';
import {
  HOLD,
  type GsapAnimation,
  type GsapScriptParse,
  type GsapWriteParse,
  type Provenance,
  type TweenCall,
  type TweenValues,
} from './types.ts';

/**
 * Stands for a script that cannot be read as well as for one that nests too deep. It is one shared
 * object, so a caller must not change it.
 */
const NOTHING: GsapScriptParse = { animations: [], timelineVar: 'tl', preamble: '', postamble: '' };

/**
 * Gives one animation for each time that a call runs, so a tween in a loop of three comes back
 * three times. The parse for writing gives one for each call in the text.
 */
export function parseGsapScriptAcorn(script: string): GsapScriptParse {
  const read = readScript(script);
  const animations = read && unlessTooDeep(() => readAnimations(read, expandCalls(read)));
  if (!read || !animations) return NOTHING;
  const { timeline } = read;
  // Holds are dropped only here, after the starts are worked out, because a hold takes its place
  // in the row and the tweens behind it count from it.
  return {
    // A hold is a part of the keyframes that it waits for.
    animations: withBaseValues(animations.filter((animation) => !isHold(animation))),
    timelineVar: timeline.name,
    ...partsAround(read),
    ...(timeline.count > 1 ? { multipleTimelines: true } : {}),
    ...(timeline.count > 0 && !timeline.found ? { unsupportedTimelinePattern: true } : {}),
  };
}

/** Null for a script with a syntax error. */
export function parseGsapScriptAcornForWrite(script: string): GsapWriteParse | null {
  const read = readScript(script);
  if (!read) return null;
  const { calls, declarations, timeline } = read;
  // Calls are taken once each, as they are written, with the constants that can be seen from
  // there. Without a provenance their ids get no `~` and number.
  const asWritten = calls.map((call) => ({
    call,
    names: namesInside(declarations.names, call.ancestors),
    order: [methodStart(call)],
  }));
  const animations = unlessTooDeep(() => readAnimations(read, asWritten));
  if (!animations) return null;
  // `readAnimations` returns one animation for each call in the same order, and the index pairs
  // them. Filtering either list, even of holds, would join calls to the wrong animations.
  return {
    ast: read.ast,
    timelineVar: timeline.name,
    hasTimeline: timeline.found,
    ...(timeline.declaration ? { timelineDeclaration: timeline.declaration } : {}),
    located: calls.map((call, index) => ({ id: animations[index]!.id, call, animation: animations[index]! })),
  };
}

/**
 * Keeps labels that are a statement of their own with a finite number for a position. Both labels
 * of `tl.addLabel("a", 1).addLabel("b", 2)` are left out, since neither call stands alone.
 */
export function extractGsapLabels(script: string): GsapLabel[] {
  const read = readScript(script);
  return (read ? readLabels(read) : []).flatMap(({ name, position, statement }) =>
    statement && typeof position === 'number' && Number.isFinite(position) ? [{ name, position }] : [],
  );
}

/** Offset of the first call that moves something along a path, which needs the library's plugin; null if none does. */
export function gsapScriptMotionPathFirstUseIndex(script: string): number | null {
  // Looking for the word first spares the parse for scripts that cannot have such a call.
  const read = script.includes('motionPath') ? readScript(script) : null;
  if (!read) return null;
  const uses: number[] = [];
  ancestor(read.ast, {
    CallExpression(node, _, ancestors) {
      if (node.callee.type !== 'MemberExpression' || node.callee.property.type !== 'Identifier') return;
      if (!['to', 'from', 'fromTo', 'set'].includes(node.callee.property.name)) return;
      // `fromTo` has its end values in the third argument, the other methods have theirs in the
      // second.
      const moves = node.arguments.slice(1, 3).some((argument) => {
        // Vars that are given by name are looked up where that name is declared.
        const vars =
          argument.type === 'Identifier' ? read.declarations.find(argument.name, ancestors)?.initialiser : argument;
        return entryOf(vars, 'motionPath') !== undefined;
      });
      if (moves) uses.push(node.start);
    },
  });
  // The walk reports a call inside another before the outer one, so the first offset found need
  // not be the smallest.
  return uses.length === 0 ? null : Math.min(...uses);
}

/**
 * Compared with null because 0 is an offset too, for a script that begins with such a call.
 */
export function gsapScriptUsesMotionPath(script: string): boolean {
  return gsapScriptMotionPathFirstUseIndex(script) !== null;
}

function readAnimations(read: ReadScript, expanded: ExpandedCall[]): GsapAnimation[] {
  const ids = idsOf(read.calls);
  const copies = new Map<string, number>();
  const tweens = expanded.map(({ call, names, provenance, order }) => {
    // Copies of one written call are counted as they come: two rounds of a loop make `#a-to-1~1`
    // and `#a-to-1~2`.
    const written = ids.get(call.node)!;
    const copy = (copies.get(written) ?? 0) + 1;
    copies.set(written, copy);
    const animation: GsapAnimation = {
      id: provenance ? `${written}~${copy}` : written,
      ...readTween(call, read.script, names, read.timeline.defaults),
      ...(provenance ? { provenance } : {}),
      ...(call.proxy ? { targetIdentity: identityOf(call.proxy, provenance) } : {}),
    };
    return { animation, order, at: order[0]! };
  });
  // Starts depend on the order of running, but they are written into the same animation objects,
  // so the list returned below has them and keeps its own order.
  resolveStarts(inOrderOfRunning(tweens), readLabels(read));
  return tweens.map(({ animation }) => animation);
}

/** An object that is declared in a loop or a helper is another one each time. */
function identityOf({ name, declaredAt }: NonNullable<TweenCall['proxy']>, made: Provenance | undefined): string {
  // For an object declared at 40 in a loop that spans 10 to 90, round 1 at call site 3 gives
  // `proxy:sum@40:loop:3:1`. Declared outside, it stays `proxy:sum@40`, and all rounds share it.
  const isOwn = made && made.sourceRange.start <= declaredAt && declaredAt < made.sourceRange.end;
  return `proxy:${name}@${declaredAt}${isOwn ? `:${made.kind}:${made.callSite}:${made.iteration}` : ''}`;
}

/**
 * Later sets win property by property: `{ x: 1, y: 2 }` and then `{ x: 5 }` leave `{ x: 5, y: 2
 * }`. All sets are gathered before any is handed out, so one that is written behind a tween counts
 * for it too. Selectors must match as text.
 */
function withBaseValues(animations: GsapAnimation[]): GsapAnimation[] {
  const bases = new Map<string, TweenValues>();
  for (const { global, targetSelector, properties } of animations) {
    if (global) bases.set(targetSelector, { ...bases.get(targetSelector), ...properties });
  }
  return animations.map((animation) => {
    const baseValues = animation.global ? undefined : bases.get(animation.targetSelector);
    return baseValues ? { ...animation, baseValues } : animation;
  });
}

/**
 * The number counts the calls for one selector across methods, so `to` and then `from` on `#a`
 * give `#a-to-1` and `#a-from-2`. Times are no part of it, so moving a tween keeps its id.
 */
function idsOf(calls: TweenCall[]): Map<TweenCall['node'], string> {
  const places = new Map<string, number>();
  return new Map(
    calls.map(({ node, selector, method, varsArg }) => {
      // Holds are counted under a name of their own, so adding or removing one leaves the numbers
      // of the other tweens alone.
      const name = evaluateLiteralNode(entryOf(varsArg, 'data')) === HOLD ? `${selector}-hold` : selector;
      const place = (places.get(name) ?? 0) + 1;
      places.set(name, place);
      return [node, `${name}-${method}-${place}`];
    }),
  );
}

/** What stands before and behind the tweens; a usual beginning where the script has none that can be told. */
function partsAround({ script, timeline }: ReadScript): Pick<GsapScriptParse, 'preamble' | 'postamble'> {
  // The name may be a member such as `window.__timelines["a"]`, whose dots and brackets would mean
  // something else in a pattern.
  const name = escapePattern(timeline.name);
  const made = String.raw`gsap\.timeline\([^()]*\)\s*;?`;
  const opening = new RegExp(
    timeline.isMember ? `${name}\\s*=\\s*${made}` : `(?:const|let|var)\\s+${name}\\s*=\\s*${made}`,
  );
  const match = opening.exec(script);
  const preamble = match
    ? script.slice(0, match.index + match[0].length)
    : `${timeline.isMember ? '' : 'const '}${timeline.name} = gsap.timeline({ paused: true });`;

  const lastUse = script.lastIndexOf(`${timeline.name}.`);
  // The text behind begins after the first semicolon that follows the last use; without one it is
  // empty.
  const statementEnd = lastUse === -1 ? -1 : script.indexOf(';', lastUse);
  return { preamble, postamble: statementEnd === -1 ? '' : script.slice(statementEnd + 1).trim() };
}
