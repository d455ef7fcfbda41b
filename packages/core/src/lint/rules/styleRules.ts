/** Styles that look different in a film from what their author meant. */
import type { Node, Selector } from 'postcss-selector-parser';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { LintContext } from '../context.ts';
import type { Declared } from '../declared.ts';
import { classesOf } from '../elements.ts';
import { snippetOf } from '../places.ts';
import { matchesSelector, parseSelectors } from '../rootSelector.ts';
import type { Found, Rule } from '../rule.ts';

/** What edits by hand set on single elements. */
const OVERRIDE_PROPERTIES = new Set(
  (
    'left top right bottom inset width height transform translate rotate scale opacity color background ' +
    'background-color font-family font-size font-weight letter-spacing line-height text-align border-radius z-index'
  ).split(' '),
);

/**
 * All rules but the last go through context.declared(), where a declaration belongs either to an
 * element directly or to a rule in a sheet; placeOf turns both into a place. The last rule needs
 * whole selectors and walks the sheets itself.
 */
export const styleRules: Rule<LintContext>[] = [
  {
    code: 'id_override_reduced_specificity',
    severity: 'warning',
    *check(context) {
      // Remembers selectors across all rules, so the same selector written in two rules is
      // reported once, at the first.
      const told = new Set<string>();
      // Keyed by the rule object and not by its selector, which keeps two rules with equal
      // selectors apart. Gathering first lets one finding name all properties of a rule, such as
      // "left/top".
      const rules = new Map<object, Declared[]>();
      for (const declared of context.declared()) {
        // Declarations without a rule have no selector to weaken them. Important ones beat normal
        // ones whatever the specificity, so a class rule does not silently win over them.
        if (!declared.rule || declared.important || !OVERRIDE_PROPERTIES.has(declared.property)) continue;
        // A quick look at the text before anything is parsed. It lets too much through, such as
        // [id^="x"], and weakIdOf makes the real decision.
        if (!/\[\s*id\b|:where\(/i.test(declared.rule.selector)) continue;
        rules.set(declared.rule, [...(rules.get(declared.rule) ?? []), declared]);
      }
      for (const [first, ...more] of rules.values()) {
        const rule = first!.rule!;
        // Each part of a selector list has its own specificity and is judged alone. In
        // '[id="hero"], .title' only the first part is reported. A selector that cannot be parsed
        // gives no parts.
        for (const parsed of parseSelectors(rule.selector) ?? []) {
          const selector = String(parsed).trim();
          const id = weakIdOf(parsed);
          if (id === null || told.has(selector)) continue;
          told.add(selector);
          const properties = [first!, ...more].map(({ node }) => node!.prop).join('/');
          // Later entries replace earlier ones. placeOf gives the place of the first declaration,
          // then the single selector, the text of the whole rule and the rule's own start take
          // over.
          yield {
            ...placeOf(context, first!),
            selector,
            snippet: snippetOf(rule.toString()),
            ...context.locate(first!.block!, rule.source?.start?.offset),
            message:
              `Selector "${selector}" sets ${properties} through [id=...] or :where(#id), which has class-level or zero ` +
              'specificity, so a compound class rule (e.g. ".parent .row") on the same element can silently win over this override.',
            fixHint: `Use \`#${id}\` instead; id specificity beats any selector built only from classes.`,
          };
        }
      }
    },
  },
  {
    code: 'css_transition_used',
    severity: 'warning',
    *check(context) {
      for (const declared of context.declared()) {
        if (!startsTransition(declared)) continue;
        const { node, property, value } = declared;
        yield {
          ...placeOf(context, declared),
          message: `CSS declaration \`${node?.prop ?? property}: ${value}\` runs on the browser clock and cannot be seeked deterministically across render workers.`,
          fixHint: 'Keep the class or attribute swap for state; put the visual change on the paused GSAP timeline.',
        };
      }
    },
  },
  {
    code: 'negative_z_index',
    severity: 'warning',
    *check(context) {
      for (const declared of context.declared()) {
        // Only a negative whole number gives digits: "-1" gives "1", while "auto" and "5" give
        // undefined. "-0" is the same as 0 and is dropped on the next line.
        const [, digits] = declared.property === 'z-index' ? (/^-\s*(\d+)$/.exec(declared.value.trim()) ?? []) : [];
        if (digits === undefined || Number(digits) === 0) continue;
        yield {
          ...placeOf(context, declared),
          message:
            `\`z-index: -${digits}\` paints the element behind its nearest stacking context's own content. With no ` +
            'stacking-context ancestor that context is the composition root itself, so an opaque background there hides it ' +
            'entirely: in the DOM, laid out, and absent from the picture. A transparent root leaves it visible. Siblings at ' +
            '`z-index: 0` or above are unaffected.',
          fixHint:
            "Give the element's parent a stacking context - `isolation: isolate` is the cheapest, and `transform`, `filter`, " +
            '`opacity` below 1, `contain: paint` and `will-change` all work too. The negative-z child then paints above that ' +
            "parent's background and renders normally. Or express paint order through DOM order - an earlier sibling paints " +
            'behind a later one - and raise the elements that should sit in front rather than lowering this one.',
        };
      }
    },
  },
  {
    code: 'root_zoom_rescales_a_fixed_canvas',
    severity: 'error',
    *check(context) {
      const canvases = canvasesOf(context);
      for (const declared of context.declared()) {
        // Values that leave the size as it is, such as 1.0, 100% or normal, are passed over.
        if (
          declared.property !== 'zoom' ||
          /^(?:1(?:\.0*)?|100(?:\.0*)?%|normal|initial|unset|revert)$/.test(declared.value)
        )
          continue;
        // A declaration made on an element must be on the canvas itself; one from a rule counts
        // when its selector matches the canvas. The first canvas that fits gives the finding its
        // name.
        const canvas = canvases.find(({ element }) =>
          declared.element ? declared.element === element : reaches(declared.rule?.selector, element),
        );
        if (!canvas) continue;
        const size = Number.parseFloat(declared.value);
        // The limit depends on the unit: 150% is held against 100 and 1.5 against 1, and both zoom
        // in. 80% does not, and neither does a value that starts with no number, since NaN is
        // greater than nothing.
        const zoomsIn = !declared.value.startsWith('-') && size > (declared.value.includes('%') ? 100 : 1);
        const effect = zoomsIn
          ? "content past the frame's edge renders zero pixels. It is inside the declared composition and absent from the output, with nothing else reporting it."
          : 'the composition paints into part of the frame and the remainder of every output frame is dead space.';
        yield {
          ...placeOf(context, declared),
          message:
            `\`zoom: ${declared.value}\` on ${canvas.name} rescales the painted composition inside a frame that does not rescale ` +
            "with it. The capture frame is sized from the root's data-width/data-height in LAYOUT pixels, and `zoom` changes " +
            `only what is painted inside it, so ${effect}`,
          fixHint:
            "Author the composition at its real size: set data-width/data-height (and the root's width/height) to the " +
            'dimensions you want, and drop the canvas-level `zoom`. To scale the OUTPUT without changing layout, pass ' +
            '`--output-resolution` to render, which supersamples. `zoom` on descendants is fine and is not flagged: it is ' +
            'honoured exactly as specified.',
        };
        // One finding is enough for a page, so the search ends at the first zoom that reaches a
        // canvas.
        return;
      }
    },
  },
  {
    code: 'subcomposition_root_styled_by_class',
    severity: 'error',
    *check(context) {
      const { root, rootCompositionId, options, styles } = context;
      const classes = root ? classesOf(root) : [];
      if (!options.isSubComposition || !rootCompositionId || classes.length === 0) return;
      const keyed: string[] = [];
      for (const { sheet } of styles) {
        // A sheet may come back empty-handed, and then there are no rules to walk.
        sheet()?.walkRules(({ selector, parent }) => {
          // Steps of an animation, such as "from" or "50%", are walked as rules too, but they
          // select no elements. The pattern is tied only to the end of the name, so prefixed
          // keyframes are skipped as well.
          if (parent?.type === 'atrule' && 'name' in parent && /keyframes$/i.test(String(parent.name))) return;
          // A cheap test that also lets ".card-title" through for the class "card". The parsed
          // class names below are compared whole.
          if (!classes.some((name) => selector.includes(`.${name}`))) return;
          // Only the leftmost part matters, because the scope is put in front of it. With the root
          // class "card", ".card .title" is kept and ".stage .card" is not.
          for (const parsed of parseSelectors(selector) ?? [])
            if (firstCompound(parsed).some((node) => node.type === 'class' && classes.includes(node.value)))
              keyed.push(String(parsed).trim());
        });
      }
      if (keyed.length === 0) return;
      // At most three selectors are quoted, while the message counts them all.
      const examples = keyed.slice(0, 3).join(', ');
      yield {
        element: root!,
        selector: examples,
        message:
          `Root element has class="${classes.join(' ')}" and is styled by ${keyed.length} rule(s) keyed off that class (e.g. ` +
          `${examples}). At render, every sub-composition rule is scoped to [data-composition-id="${rootCompositionId}"] ` +
          "<selector>, so a selector whose leftmost part is the ROOT's own class becomes a descendant selector that cannot " +
          'match the scoped element itself. Since #1886 the producer preserves the authored root as an inner wrapper, so this ' +
          'no longer renders the scene unstyled, but #root is the shape the scoper special-cases and the registry blocks ' +
          'model. Use it so preview, render, and Studio agree.',
        fixHint:
          'Give the root id="root" and style it with `#root { ... }` plus plain descendant selectors (`.kicker`, `#hero`). The ' +
          'runtime already scopes each sub-composition by data-composition-id, so a class namespace on the root is redundant.',
      };
    },
  },
];

/** The id that the last part of a selector asks for without the weight of an id. */
function weakIdOf(selector: Selector): string | null {
  // Without a combinator the index is -1, and the slice below then starts at 0 and takes the whole
  // selector.
  const lastCombinator = selector.nodes.findLastIndex(({ type }) => type === 'combinator');
  const compound = selector.nodes.slice(lastCombinator + 1);
  // A real id beside the weak one already gives the selector the weight of an id.
  if (compound.some(({ type }) => type === 'id')) return null;
  for (const node of compound) {
    // Only the plain equals sign asks for one certain id. Forms such as ^= or *= may fit several
    // and are passed over.
    if (node.type === 'attribute' && node.attribute.toLowerCase() === 'id' && node.operator === '=')
      return node.value ?? null;
    if (node.type !== 'pseudo' || node.value.toLowerCase() !== ':where') continue;
    // Looks at the last node of each selector inside :where(). ":where(#hero)" and ":where(.x
    // #hero)" give "hero", while ":where(#hero .x)" gives nothing, since it ends in a class.
    const id = node.nodes.flatMap((inner) => inner.nodes.slice(-1)).find(({ type }) => type === 'id');
    if (id) return id.value ?? null;
  }
  return null;
}

function firstCompound({ nodes }: Selector): Node[] {
  // The missing combinator needs its own case, because slice(0, -1) would drop the last node.
  const end = nodes.findIndex(({ type }) => type === 'combinator');
  return end === -1 ? nodes : nodes.slice(0, end);
}

/**
 * True for "opacity 0.3s ease" and for "0s, 200ms", false for "none" and "all 0s". The -webkit-
 * prefix is cut first, so both spellings are treated alike.
 */
function startsTransition({ property, value }: Declared): boolean {
  const name = property.replace(/^-webkit-/, '');
  if (name !== 'transition' && name !== 'transition-duration') return false;
  // The look behind keeps digits inside a name, as in "fade-2s", from being read as a time. It
  // leaves out negative times too.
  const lengths = value.match(/(?<![\w.-])(?:\d+\.?\d*|\.\d+)m?s\b/g) ?? [];
  // What a variable holds is not known from this text, so any var() counts as a transition that
  // runs.
  return lengths.some((length) => Number.parseFloat(length) > 0) || /var\(/.test(value);
}

/**
 * The order decides which name a finding uses when a selector reaches several of them: root first,
 * then html, then body. Any that the page lacks are dropped.
 */
function canvasesOf({ root, page }: LintContext): { element: HtmlElement; name: string }[] {
  const named = [
    { element: root, name: 'the composition root' },
    { element: page.documentElement, name: 'the html element' },
    { element: page.body, name: 'the body' },
  ];
  return named.filter((canvas): canvas is { element: HtmlElement; name: string } => canvas.element !== null);
}

function reaches(selector: string | undefined, element: HtmlElement): boolean {
  // Only a definite true counts as a match, so any other answer about a selector leads to no
  // finding. A selector that is missing or cannot be parsed reaches nothing.
  return (parseSelectors(selector ?? '') ?? []).some((parsed) => matchesSelector(parsed, element) === true);
}

/** Where a declaration stands, for a finding about it. */
function placeOf({ locate }: LintContext, { element, block, node, rule, text }: Declared): Partial<Found> {
  // A declaration on an element is placed by that element. One from a sheet is placed by its
  // selector and its offset in the block, and whatever is absent is left out of the finding.
  if (element) return { element, snippet: snippetOf(text) };
  return {
    ...(rule ? { selector: rule.selector } : {}),
    snippet: snippetOf(text),
    ...(block ? locate(block, node?.source?.start?.offset) : {}),
  };
}
