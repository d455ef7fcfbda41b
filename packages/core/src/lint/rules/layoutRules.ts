/** The size of the frame, and strokes that show where they should not. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import type { LintContext } from '../context.ts';
import type { Rule } from '../rule.ts';

/** Pixels. Check, snapshot and their like capture no more of a page. */
const INSPECTION_VIEWPORT_CAP = 4096;

export const layoutRules: Rule<LintContext>[] = [
  {
    code: 'composition_exceeds_inspection_viewport_cap',
    severity: 'warning',
    *check({ root }) {
      // A missing root or an unreadable size becomes NaN, which fails the comparison and drops
      // out. A size of exactly 4096 passes. Any entry left also proves that root exists, on which
      // the assertion below relies.
      const sizes = [ATTRIBUTE.width, ATTRIBUTE.height]
        .map((name) => ({ name, size: Number.parseInt(root?.getAttribute(name) ?? '', 10) }))
        .filter(({ size }) => size > INSPECTION_VIEWPORT_CAP)
        .map(({ name, size }) => `${name}=${size}`);
      if (sizes.length === 0) return;
      const cap = `${INSPECTION_VIEWPORT_CAP}px`;
      yield {
        element: root!,
        message:
          `${sizes.join(' and ')} exceeds the ${cap} viewport cap that check, validate, snapshot, compare and layout clamp to. ` +
          'render is unaffected and produces the full size, so the video is correct, but every inspection command captures a ' +
          `${cap}-wide frame, and anything beyond that is missing from what they report. Measured at 0.8.71: a 5000x400 ` +
          'composition renders 5000x400 with all content, while snapshot returns 4096x400 with the element at left:4500 absent.',
        fixHint:
          `Keep the authored size if the output needs it, and verify the region past ${cap} from a render rather than from ` +
          'check/snapshot/compare. A clean inspection result does not cover it. If the large canvas is only there to gain ' +
          'resolution, author at the layout size and pass `--output-resolution` to render instead, which supersamples without ' +
          'changing layout.',
      };
    },
  },
  {
    code: 'root_size_differs_from_page',
    severity: 'warning',
    *check(context) {
      const { root, options } = context;
      const width = Number.parseInt(root?.getAttribute(ATTRIBUTE.width) ?? '', 10);
      const height = Number.parseInt(root?.getAttribute(ATTRIBUTE.height) ?? '', 10);
      // Written as a negated comparison so that NaN is refused along with zero and negative sizes;
      // width <= 0 would let NaN through.
      if (!(width > 0) || !(height > 0) || options.isSubComposition) return;
      const size = { width, height };
      // Null stands for agreement, so the branches below tell apart a wrong page size, a wrong
      // viewport meta, and both.
      const css = differingSize(pageSizeOf(context), size);
      const meta = differingSize(viewportOf(context), size);
      if (!css && !meta) return;
      const metaPhrase = meta && `the viewport meta says ${meta}`;
      const declares = `Root composition declares data-width="${width}" data-height="${height}", but`;
      // A wrong meta alone does not clip anything, so it gets a milder message and must return
      // before the clipping one.
      if (!css) {
        yield {
          element: root!,
          message:
            `${declares} ${metaPhrase}. The viewport meta has no effect on capture (the renderer sizes the viewport from the ` +
            "root's own data-width/data-height), so this is stale metadata, not a clipping risk.",
          fixHint: 'update the meta viewport to match, or scaffold with `vantora init --resolution portrait`',
        };
        return;
      }
      // When the meta agrees, metaPhrase is null and is filtered out, leaving the CSS phrase
      // without a dangling "and".
      const phrases = [`the html/body CSS says ${css}`, metaPhrase].filter((phrase) => phrase !== null).join(' and ');
      yield {
        element: root!,
        message: `${declares} ${phrases}. The scaffolded body clips the composition at its old size.`,
        fixHint:
          'update html/body CSS and the meta viewport to match, or scaffold with `vantora init --resolution portrait`',
      };
    },
  },
  {
    code: 'svg_round_cap_hidden_dash',
    severity: 'warning',
    *check({ elements }) {
      for (const element of elements) {
        const dash = hiddenDashOf(element);
        if (!dash) continue;
        const { length, cap, offset, array } = dash;
        // For a length of 100 this suggests a gap of 120 and an offset of 110. The path then lies
        // wholly in the gap, with 10 to spare at either end, so no dash touches it. Rounding
        // removes noise such as 110.00000000000001.
        const [longGap, longOffset] = [1.2 * length, 1.1 * length].map((value) => Number(value.toFixed(3)));
        yield {
          element,
          message:
            `<${element.tagName}> is hidden with stroke-dasharray ${array.join(' ')} and stroke-dashoffset ${offset} on pathLength ` +
            `${length}, but its ${cap} cap can still paint a dot at the end of the path (Chrome rounds the zero-length dash ` +
            'differently per curve).',
          fixHint:
            `Make the gap longer than the path (stroke-dasharray "${length} ${longGap}" with stroke-dashoffset ${longOffset}), or ` +
            'keep the element visibility:hidden until its draw tween starts.',
        };
      }
    },
  },
];

interface Size {
  width: number;
  height: number;
}

/**
 * A side that is not given counts as equal and is filled in from the composition. A page that says
 * just width 1920 against 1080x1920 is reported as 1920x1920.
 */
function differingSize(said: Partial<Size>, { width, height }: Size): string | null {
  const differs = (said.width ?? width) !== width || (said.height ?? height) !== height;
  return differs ? `${said.width ?? width}x${said.height ?? height}` : null;
}

/** The size that html and body are given, in pixels; a later rule wins, as the browser has it. */
function pageSizeOf({ declared }: LintContext): Partial<Size> {
  // One size is shared by html, body and :root, so the last readable declaration on any of them
  // wins, separately for width and height.
  const size: Partial<Size> = {};
  for (const { property, value, rule, element } of declared()) {
    if (property !== 'width' && property !== 'height') continue;
    const isPage = element
      ? element.tagName === 'html' || element.tagName === 'body'
      : rule?.selectors.some((selector) => /^(?:html|body|:root)$/i.test(selector.trim()));
    // Values in other units, such as 100% or 100vw, are passed over and leave an earlier pixel
    // size standing.
    const [, pixels] = isPage ? (/^(\d+(?:\.\d+)?)px$/.exec(value) ?? []) : [];
    // The captured text is tested, not the number, so 0px counts as a size.
    if (pixels) size[property] = Number(pixels);
  }
  return size;
}

function viewportOf({ elements }: LintContext): Partial<Size> {
  const meta = elements.find(
    (element) => element.tagName === 'meta' && element.getAttribute('name')?.toLowerCase() === 'viewport',
  );
  // Both numbers are needed, width first. Something like width=device-width gives an empty size,
  // which differingSize takes as agreement. Further settings may follow the height.
  const [, width, height] = /^width=(\d+),\s*height=(\d+)/.exec(meta?.getAttribute('content') ?? '') ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : {};
}

/** A dash that is moved out of its path so exactly that the next one begins right at the path's end. */
function hiddenDashOf(element: HtmlElement) {
  // Without a declared path length the dash numbers cannot be compared with the path from the
  // markup alone.
  if (!element.hasAttribute('pathLength') && !element.hasAttribute('pathlength')) return null;
  const inline = parseDeclarations(element.getAttribute('style') ?? '');
  const read = (name: string) => element.getAttribute(name) ?? inline.get(name) ?? '';
  const cap = read('stroke-linecap').trim();
  const length = numberOf(element.getAttribute('pathLength') ?? element.getAttribute('pathlength') ?? '');
  const offset = numberOf(read('stroke-dashoffset'));
  const array = read('stroke-dasharray')
    .split(/[\s,]+/)
    .filter((part) => part !== '')
    .map(numberOf);
  // A single number serves as both dash and gap, as in SVG. An empty list leaves both NaN, which
  // the check on readability refuses.
  const [dash = NaN, gap = dash] = array;
  const period = dash + gap;
  const isReadable = array.length <= 2 && [length, offset, dash, gap].every(Number.isFinite);
  // The remainder below needs a positive period and an offset that is not negative, since % keeps
  // the sign of its left side. Other caps paint nothing for a dash of zero length, so they are
  // left out.
  if ((cap !== 'round' && cap !== 'square') || !isReadable || length <= 0 || period <= 0 || offset < 0) return null;
  const moved = offset % period;
  // With length 100, dash array 100 and offset 100, the period is 200 and the path starts 100 into
  // it, at the gap, and ends just where the next dash begins: 200 - 100 - 100 = 0. With array 100
  // 120 and offset 110, 10 remain and it passes. The tolerance scales with the length and absorbs
  // rounding in decimals.
  const isExact = moved >= dash && Math.abs(period - moved - length) <= length * 1e-6;
  return isExact ? { length, cap, offset, array } : null;
}

/**
 * Empty text must become NaN by hand, because Number('') is 0 and would pass for a real value. A
 * px suffix is dropped; 50% stays unreadable.
 */
const numberOf = (text: string) => (text.trim() === '' ? NaN : Number(text.trim().replace(/px$/, '')));
