/** Tweens that never end, work against each other, or move nothing. */
import type { AnyNode } from 'acorn';
import { full } from 'acorn-walk';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric } from '../../contract/startExpression.ts';
import { isFunction } from '../../gsap/declarations.ts';
import { evaluateLiteralNode, isNamed, keyOf } from '../../gsap/evaluate.ts';
import { positive } from '../../timing/timingWindow.ts';
import type { ScriptBlock } from '../codeBlocks.ts';
import type { LintContext } from '../context.ts';
import { classesOf, isTimelineLibrary } from '../elements.ts';
import { hiddenByScript } from '../hiddenAtStart.ts';
import { findPastedLibraries } from '../pastedLibraries.ts';
import { snippetOf } from '../places.ts';
import type { Found, Rule } from '../rule.ts';
import { tweensOf, type TimelineTweenSummary } from '../tweens.ts';
import { seconds } from '../words.ts';

/**
 * Reads what the page's scripts do with GSAP from their syntax trees and reports timelines that
 * cannot start, cannot end or fight over an element. The three repeat rules share repeatsOf, which
 * finds the repeat values and their places; the overlap and the hidden-element rule share the
 * tween summaries of tweensOf. Targets are compared as selector text, so "#a" and "div#a" count as
 * different elements. Where a value or a target cannot be read from the source, the rules stay
 * silent rather than guess.
 */
export const animationRules: Rule<LintContext>[] = [
  {
    code: 'gsap_library_missing',
    severity: 'error',
    *check({ elements, scripts, options, locate }) {
      // A scene may rely on the library of the page that mounts it.
      const isLoaded = elements.some((element) => {
        return element.tagName === 'script' && isTimelineLibrary(element.getAttribute('src') ?? '');
      });
      // One loaded or pasted copy serves the whole page, whichever script it stands in.
      if (isLoaded || options.isSubComposition || scripts.some((script) => findPastedLibraries(script).length > 0))
        return;
      for (const script of scripts) {
        // A module can import the library for itself, so its calls prove nothing here.
        const call = script.type === 'module' ? undefined : firstLibraryCall(script);
        if (!call) continue;
        yield {
          ...locate(script, call.start),
          snippet: snippetOf(script.content.slice(call.start, call.end)),
          message:
            'This script calls gsap, but the page loads no GSAP. It stops here with an error, and nothing after it happens.',
          fixHint:
            'Load the library before it: <script src="https://cdn.jsdelivr.net/npm/gsap@3/dist/gsap.min.js"></script>.',
        };
        // One finding is enough, because later calls fail for the same reason.
        return;
      }
    },
  },
  {
    code: 'gsap_infinite_repeat',
    severity: 'warning',
    *check(context) {
      // Reads the length from the root element; a missing attribute leads on to the check of the
      // repeats.
      const isTimed = positive(parseNumeric(context.root?.getAttribute(ATTRIBUTE.duration))) !== null;
      if (isTimed) return; // the film ends where it says
      for (const { node, found } of repeatsOf(context)) {
        // The negated form matters: a repeat that cannot be evaluated becomes NaN, which is not
        // below 0, and is skipped. Written as ">= 0", the test would let NaN through to the
        // finding.
        if (!(Number(evaluateLiteralNode(node)) < 0)) continue;
        yield {
          ...found,
          message:
            'This repeats without end, and the composition has no data-duration: nothing tells how long it is, so a render ' +
            'cannot know where to stop.',
          fixHint: 'Give the root element a data-duration in seconds, or write as many repeats as fit into the film.',
        };
      }
    },
  },
  {
    code: 'gsap_repeat_ceil_overshoot',
    severity: 'warning',
    *check(context) {
      for (const { node, found } of repeatsOf(context)) {
        // With 10 s to fill and a cycle of 4 s, Math.ceil(10 / 4) - 1 gives 2 repeats, so 3 cycles
        // that take 12 s. Rounding down gives 1 repeat and 8 s.
        if (!roundedRepeat(node, 'ceil')) continue;
        yield {
          ...found,
          message: 'The repeats are rounded up with Math.ceil, so the last one runs past the time that it was to fill.',
          fixHint: 'Round down and stay at 0 or above: repeat: Math.max(0, Math.floor(total / cycle) - 1).',
        };
      }
    },
  },
  {
    code: 'gsap_repeat_floor_unclamped',
    severity: 'warning',
    *check(context) {
      for (const { node, found } of repeatsOf(context)) {
        // It takes the subtraction to fall below 0: with 3 s and a cycle of 4 s, Math.floor(3 / 4)
        // - 1 is -1, while the bare Math.floor gives 0. A value wrapped in Math.max is a call to
        // another method and does not match.
        if (node.type !== 'BinaryExpression' || !roundedRepeat(node, 'floor')) continue;
        yield {
          ...found,
          message:
            'Where less than one cycle fits, this gives repeat: -1, which GSAP takes as "without end": the timeline then never ends.',
          fixHint: 'Keep it at 0 or above: repeat: Math.max(0, Math.floor(total / cycle) - 1).',
        };
      }
    },
  },
  {
    code: 'gsap_overlapping_tweens',
    severity: 'warning',
    *check(context) {
      // The finding points at the later tween, since that is the one the hint would change.
      for (const { first, second, properties } of findOverlaps(tweensOf(context))) {
        yield {
          ...placeOf(context, second),
          message:
            `Two tweens move ${properties.join(', ')} of "${first.targetSelector}" at the same time, from ` +
            `${seconds(second.position)}s to ${seconds(Math.min(first.end, second.end))}s. Each sets its own value in every frame, so the element jumps.`,
          fixHint: 'Let the second begin when the first has ended, or give it overwrite: "auto".',
        };
      }
    },
  },
  {
    code: 'gsap_from_hidden_element',
    severity: 'error',
    *check(context) {
      const tweens = tweensOf(context);
      // Holds selectors from both sources, styles and scripts, in the written form that
      // targetSelector is compared with.
      const hidden = new Set([...hiddenByStyle(context), ...context.scripts.flatMap(hiddenByScript)]);
      // A tween to another opacity on the same selector clears it, wherever it stands in time:
      // something brings the element back.
      const shown = new Set(tweens.filter(shows).map(targetOf));
      for (const tween of tweens) {
        const { method, targetSelector, isExactTarget } = tween;
        const staysHidden = hidden.has(targetSelector) && !shown.has(targetSelector);
        // A from tween ends at the value the element has already, which is why an opacity of 0 in
        // the styles defeats it. A fromTo states its own end and is passed over.
        if (method !== 'from' || !isExactTarget || !hides(tween) || !staysHidden) continue;
        yield {
          ...placeOf(context, tween),
          message: `"${targetSelector}" is already invisible when this tween brings it in from opacity 0, so it goes from 0 to 0 and never appears.`,
          fixHint:
            'Take the opacity: 0 out of its styles, or write the end too: fromTo(…, { opacity: 0 }, { opacity: 1 }).',
        };
      }
    },
  },
];

/**
 * An elementId is given for a plain id selector alone: "#title" gives title, while "#title .word"
 * means something inside it and gives none.
 */
function placeOf(
  { locate }: LintContext,
  { targetSelector, script, start, raw }: TimelineTweenSummary,
): Partial<Found> {
  return {
    ...(/^#[\w-]+$/.test(targetSelector) ? { elementId: targetSelector.slice(1) } : {}),
    selector: targetSelector,
    snippet: snippetOf(raw),
    ...locate(script, start),
  };
}

/** The values of `repeat` in scripts that use the library. */
function* repeatsOf({ scripts, locate }: LintContext): Generator<{ node: AnyNode; found: Partial<Found> }> {
  for (const script of scripts) {
    // The search in the text comes first because parsing costs more. A script without a tree gives
    // nothing.
    const program = script.content.includes('gsap') && script.content.includes('repeat') ? script.program() : null;
    if (!program) continue;
    const libraries = findPastedLibraries(script);
    const properties: { node: AnyNode; start: number; end: number }[] = [];
    // The walk calls back for inner nodes before the outer ones, so the properties are gathered
    // first and sorted by position afterwards.
    full(program, (node) => {
      if (node.type !== 'Property' || keyOf(node) !== 'repeat') return;
      // A repeat inside a pasted library belongs to the library's own code and is not the page's
      // to answer for.
      if (libraries.some(({ start, end }) => node.start >= start && node.end <= end)) return;
      properties.push({ node: node.value, start: node.start, end: node.end });
    });
    for (const { node, start, end } of properties.toSorted((a, b) => a.start - b.start)) {
      yield { node, found: { ...locate(script, start), snippet: snippetOf(script.content.slice(start, end)) } };
    }
  }
}

/** `Math.ceil(…)`, or that less a number. */
function roundedRepeat(node: AnyNode, method: 'ceil' | 'floor'): boolean {
  // Follows the left side of a subtraction, so Math.ceil(a / b) - 1 matches. A sum does not, nor
  // does a subtraction with the rounding on its right.
  if (node.type === 'BinaryExpression') return node.operator === '-' && roundedRepeat(node.left, method);
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return false;
  return isNamed(node.callee.object, 'Math') && isNamed(node.callee.property, method);
}

/**
 * The second tween begins no earlier than the first, and properties holds the names that both of
 * them set.
 */
interface Overlap {
  first: TimelineTweenSummary;
  second: TimelineTweenSummary;
  properties: string[];
}

/** Times that only touch, give or take rounding, do not overlap. */
const TOUCH_SECONDS = 0.001;

/**
 * Pairs tweens of the same selector that run together and share a property. If "#a" moves x over
 * 0-2 and again over 1-3, the pair is reported; if the second moves y alone, it is not.
 */
function findOverlaps(tweens: readonly TimelineTweenSummary[]): Overlap[] {
  const overlaps: Overlap[] = [];
  const running = new Map<string, TimelineTweenSummary[]>();
  // Tweens without length cannot run beside another, and an inexact target may mean different
  // elements. A tween with overwrite "auto" is taken out altogether, so it is missing as a partner
  // too.
  const lasting = tweens.filter((tween) => tween.end > tween.position && tween.isExactTarget && !tween.overwriteAuto);
  for (const second of lasting.toSorted((a, b) => a.position - b.position)) {
    // Thanks to the order by position, a tween that has ended by now cannot meet a later one and
    // is dropped for good.
    const before = (running.get(second.targetSelector) ?? []).filter(
      ({ end }) => end > second.position + TOUCH_SECONDS,
    );
    for (const first of before) {
      // Names alone are compared: two tweens to the same value still count as a conflict.
      const properties = Object.keys(second.propertyValues).filter((name) => Object.hasOwn(first.propertyValues, name));
      if (properties.length > 0) overlaps.push({ first, second, properties });
    }
    running.set(second.targetSelector, [...before, second]);
  }
  return overlaps;
}

const targetOf = ({ targetSelector }: TimelineTweenSummary) => targetSelector;
/**
 * The ?? keeps an opacity of 0, which || would pass over in favour of autoAlpha. The result is
 * undefined if a tween sets neither.
 */
const opacityOf = ({ propertyValues }: TimelineTweenSummary) => propertyValues.opacity ?? propertyValues.autoAlpha;
const hides = (tween: TimelineTweenSummary) => opacityOf(tween) === 0;
/**
 * The undefined check keeps tweens that leave the opacity alone from counting as ones that show
 * the element.
 */
const shows = (tween: TimelineTweenSummary) => opacityOf(tween) !== undefined && !hides(tween);

/** What styles make invisible from the start: the selectors of rules, ids and classes of elements. */
function hiddenByStyle({ declared }: LintContext): string[] {
  return declared().flatMap(({ property, value, rule, element }) => {
    // Accepts 0, 0.0 and 0%, but not 0.5: after the point only zeros may follow.
    if (property !== 'opacity' || !/^0(?:\.0*)?%?$/.test(value.trim())) return [];
    // Without an element the declaration comes from a rule. Inside keyframes the selectors are
    // steps such as from or 50%, which name no element.
    if (!element) return rule && !isKeyframe(rule) ? rule.selectors.map((selector) => selector.trim()) : [];
    // An inline style hides one element, which a tween may address by its id or by any of its
    // classes. An element with the id t and the classes a and b gives #t, .a and .b.
    return [...(element.id === '' ? [] : [`#${element.id}`]), ...classesOf(element).map((name) => `.${name}`)];
  });
}

/**
 * The pattern is bound to the end of the name, so prefixed forms such as -webkit-keyframes match
 * as well.
 */
function isKeyframe({ parent }: { parent?: unknown }): boolean {
  return typeof parent === 'object' && parent !== null && 'name' in parent && /keyframes$/i.test(String(parent.name));
}

/**
 * Calls of gsap that count as use of the library; a call of any other member is not taken as
 * proof.
 */
const LIBRARY_METHODS = new Set([
  'timeline',
  'to',
  'from',
  'fromTo',
  'set',
  'registerPlugin',
  'defaults',
  'config',
  'utils',
]);

/** The first call of the library that runs as soon as the page is loaded. */
function firstLibraryCall({ content, program }: ScriptBlock): AnyNode | undefined {
  const tree = content.includes('gsap') ? program() : null;
  // A script that imports something, or that tests for gsap or reaches it through window, may cope
  // without the library. The words are searched in the whole text, so a single one is enough to
  // leave the script out.
  if (!tree || /\b(?:import|typeof gsap|window\.gsap)\b/.test(content)) return undefined;
  return findCall(tree);
}

/**
 * Searches depth first and returns the first match. Function bodies are skipped because they may
 * run later or not at all, unless the function is called on the spot.
 */
function findCall(node: AnyNode, isCalled = false): AnyNode | undefined {
  if (isFunction(node) && !isCalled) return undefined;
  if (node.type === 'CallExpression' && node.callee.type === 'MemberExpression') {
    const { object, property } = node.callee;
    if (isNamed(object, 'gsap') && property.type === 'Identifier' && LIBRARY_METHODS.has(property.name)) return node;
  }
  for (const [key, value] of Object.entries(node)) {
    for (const child of Array.isArray(value) ? value : [value]) {
      if (typeof child !== 'object' || child === null || typeof (child as AnyNode).type !== 'string') continue;
      // The flag marks a function that is itself the callee, as in (() => { gsap.to(…) })(). One
      // that is passed as an argument, such as a load listener, stands under another key and is
      // not entered.
      const found = findCall(child as AnyNode, node.type === 'CallExpression' && key === 'callee');
      if (found) return found;
    }
  }
  return undefined;
}
