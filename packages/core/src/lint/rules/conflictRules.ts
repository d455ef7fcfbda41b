/** Styles and scripts that work against the runtime, the timeline, or themselves. */
import type { AnyNode } from 'acorn';
import { ancestor } from 'acorn-walk';
import type { Node, Selector } from 'postcss-selector-parser';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { isNamed } from '../../gsap/evaluate.ts';
import { resolveTarget } from '../../gsap/targets.ts';
import { isMediaElement } from '../../timing/mediaTiming.ts';
import type { LintContext } from '../context.ts';
import { snippetOf } from '../places.ts';
import { parseSelectors } from '../rootSelector.ts';
import type { Found, Rule } from '../rule.ts';
import { transformAsTween } from '../transformAsTween.ts';
import { tweensOf } from '../tweens.ts';
import { labelOf } from '../words.ts';

export const conflictRules: Rule<LintContext>[] = [
  {
    code: 'selector_repeats_id',
    severity: 'warning',
    // The pattern wants two hashes with no comma between them, so "#a, #b" is passed over before
    // any selector is parsed. It lets through more than the rule reports; repeatedId decides.
    *check(context) {
      for (const { parsed, found } of selectorsOf(context, /#[^,]+#/)) {
        const id = repeatedId(parsed);
        if (id === undefined) continue;
        yield {
          ...found,
          message: `Selector "${found.selector}" asks for two elements with the id ${id}, so it never applies.`,
          fixHint: `Name #${id} once.`,
        };
      }
    },
  },
  {
    code: 'selector_uses_runtime_mark',
    severity: 'warning',
    *check(context) {
      for (const { parsed, found } of selectorsOf(context, /\[\s*(?:style|data-composition-file)/i)) {
        // Looks at the top-level parts of the selector, so an attribute test nested inside :is()
        // or :not() is not examined.
        if (!parsed.some(isRuntimeMark)) continue;
        yield {
          ...found,
          message: `Selector "${found.selector}" depends on what the runtime writes into the page, which may differ between preview and render.`,
          fixHint: 'Give the element an id or a class of its own, and let the timeline change how it looks.',
        };
      }
    },
  },
  {
    code: 'drop_shadow_on_masked_element',
    severity: 'warning',
    *check(context) {
      // Shadows are gathered first because without one there can be no conflict, and the search
      // for masks is then skipped.
      const shadowed = styledWith(context, /^filter$/, /drop-shadow\(/i);
      for (const element of shadowed.size > 0
        ? styledWith(context, /^(?:-webkit-)?mask-image$/, /url\(/i).keys()
        : []) {
        // Both styles must land on the same element: a mask on a p and a shadow on the div around
        // it is the arrangement that the hint recommends.
        if (!shadowed.has(element)) continue;
        yield {
          element,
          message: `${labelOf(element)} has a drop shadow and a mask. The mask comes last, so it cuts the shadow too.`,
          fixHint: 'Put the filter on an element around the masked one.',
        };
      }
    },
  },
  {
    code: 'gsap_replaces_css_centering',
    severity: 'warning',
    *check(context) {
      const centred = styledWith(context, /^transform$/, /translate\(\s*-50%\s*,\s*-50%\s*\)/i);
      for (const tween of centred.size > 0 ? tweensOf(context) : []) {
        const { targetSelector, propertyValues, script, start, raw } = tween;
        // The first of the three that the tween sets is the one judged and named in the message.
        const name = ['transform', 'xPercent', 'yPercent'].find((one) => one in propertyValues);
        // A value with -50 in it is taken to keep the centring, and a from tween ends at what the
        // element already has. So xPercent: 20 in a to tween is reported, while xPercent: -50 is
        // not.
        if (!name || String(propertyValues[name]).includes('-50') || tween.method === 'from') continue;
        // One centred element among the targets is enough. Its own transform text is what the hint
        // rewrites as tween properties.
        const transform = matchesOf(context, targetSelector)
          .map((element) => centred.get(element))
          .find(Boolean);
        if (!transform) continue;
        yield {
          selector: targetSelector,
          snippet: snippetOf(raw),
          ...context.locate(script, start),
          message: `"${targetSelector}" is centred by translate(-50%, -50%), and this tween's ${name} takes the place of that: it ends half its size away.`,
          fixHint: `Move it with x and y, which add to what it has ({ ${transformAsTween(transform)} }), or centre it with a grid around it.`,
        };
      }
    },
  },
  {
    code: 'script_controls_timed_media',
    severity: 'warning',
    *check(context) {
      for (const script of context.scripts) {
        // The text test is cheap and keeps scripts that mention none of these members from being
        // analysed. A null result from declarations() also skips the script, before its program is
        // walked.
        const names = /\.(?:play|pause|currentTime)\b/.test(script.content) ? script.declarations() : null;
        if (!names) continue;
        // Findings are collected here and yielded after the walk, since a callback inside the
        // generator cannot yield for it.
        const found: Found[] = [];
        // The node is the whole call or assignment and supplies snippet and place; the member is
        // the part that must name the media and what is done to it.
        const note = (node: AnyNode, member: AnyNode, steers: string[], ancestors: AnyNode[]) => {
          // This passes tl.pause() as well, since it checks the member name alone. Such a call
          // drops out below, unless its object resolves to a selector that matches timed media.
          if (member.type !== 'MemberExpression' || !steers.some((name) => isNamed(member.property, name))) return;
          const selector = resolveTarget(member.object, ancestors, names)?.selector;
          // Media without a start attribute is not on the timeline, so a script may steer it.
          const media = matchesOf(context, selector).find(
            (one) => isMediaElement(one) && one.hasAttribute(ATTRIBUTE.start),
          );
          if (!media) return;
          found.push({
            snippet: snippetOf(script.content.slice(node.start, node.end)),
            ...context.locate(script, node.start),
            message: `The script starts, stops or seeks ${labelOf(media)}, which the runtime keeps in step with the film. A render does not follow it.`,
            fixHint: 'Time it with data-start, data-duration and data-media-start.',
          });
        };
        ancestor(script.program()!, {
          // Calls are matched by their callee and assignments by their left side, so merely
          // reading currentTime is not reported.
          CallExpression: (node, _, ancestors) => note(node, node.callee, ['play', 'pause'], ancestors),
          AssignmentExpression: (node, _, ancestors) => note(node, node.left, ['currentTime'], ancestors),
        });
        yield* found;
      }
    },
  },
];

/**
 * A selector that is undefined or that the query rejects gives no matches, so one unreadable
 * selector cannot stop the rules that call this.
 */
function matchesOf({ root, page }: LintContext, selector: string | undefined): HtmlElement[] {
  try {
    return selector === undefined ? [] : (root ?? page).querySelectorAll(selector);
  } catch {
    return [];
  }
}

/** Each element with the value that it is given last. */
function styledWith(context: LintContext, property: RegExp, value: RegExp): Map<HtmlElement, string> {
  // A declaration that carries its element applies to that one; otherwise the selector of its rule
  // is looked up. The map keeps the last value for a repeated element, so the order of declared()
  // matters.
  const declared = context.declared().filter((one) => property.test(one.property) && value.test(one.value));
  return new Map(
    declared.flatMap(({ element, rule, value: given }) =>
      (element ? [element] : matchesOf(context, rule?.selector)).map((one) => [one, given] as const),
    ),
  );
}

/** `likely` spares the parsing of all others. */
function selectorsOf({ styles, locate }: LintContext, likely: RegExp) {
  const selectors: { parsed: Selector; found: Partial<Found> }[] = [];
  for (const block of styles) {
    block.sheet()?.walkRules(likely, (rule) => {
      // Each selector of a comma list gets its own entry, so a finding quotes just the one at
      // fault. All of them share the place where the rule starts.
      for (const parsed of parseSelectors(rule.selector) ?? []) {
        selectors.push({
          parsed,
          found: { selector: String(parsed).trim(), ...locate(block, rule.source?.start?.offset) },
        });
      }
    });
  }
  return selectors;
}

/**
 * Counts compounds, the runs between combinators that each describe one element. In "#a p :is(#a,
 * #a.big)" the id a is seen in compound 0 and, after two combinators, again in compound 2, so it
 * is returned. In "#a#a" both sit in compound 0 and nothing is.
 */
function repeatedId({ nodes }: Selector): string | undefined {
  const compounds = new Map<string, number>();
  let compound = 0;
  for (const node of nodes) {
    if (node.type === 'combinator') compound += 1;
    for (const id of idsOf(node)) {
      // An id seen for the first time falls back to the current compound and so cannot differ from
      // it.
      if ((compounds.get(id) ?? compound) !== compound) return id;
      compounds.set(id, compound);
    }
  }
  return undefined;
}

/** The ids that an element must have to match. */
function idsOf(node: Node): string[] {
  if (node.type === 'id') return [node.value];
  if (node.type !== 'pseudo' || !/^:(?:is|where)$/i.test(node.value)) return [];
  // A branch with a combinator adds no ids, because some of its ids may belong to other elements
  // than the one matched.
  const [first = [], ...others] = node.nodes.map(({ nodes }) =>
    nodes.some(({ type }) => type === 'combinator') ? [] : nodes.flatMap(idsOf),
  );
  // An id is required only if all branches have it: :is(#a, #a.big) requires a, while :is(#a, b)
  // requires nothing.
  return first.filter((id) => others.every((ids) => ids.includes(id)));
}

function isRuntimeMark(node: Node): boolean {
  if (node.type !== 'attribute') return false;
  const name = node.attribute.trim().toLowerCase();
  // The case of the value is ignored only where the selector carries the i flag.
  const value = (node.insensitive ? node.value?.toLowerCase() : node.value) ?? '';
  // The value must be a piece of that declaration and contain one of the two words. "visibility:
  // hidden" passes both tests; "overflow: hidden" has the word but is no piece of it, and "hid" is
  // a piece without a whole word.
  const isHiding = /visibility|hidden/.test(value) && 'visibility: hidden !important;'.includes(value);
  return name === ATTRIBUTE.compositionFile || (name === 'style' && node.operator === '*=' && isHiding);
}
