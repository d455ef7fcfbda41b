/** Pages in the stage form: an element with the id "stage", and the composition's facts on the html element. */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { mergeVariables, readVariables, type CompositionVariable } from '../contract/variables.ts';
import { parseScript } from '../gsap/locateTweens.ts';
import {
  CANVAS_DIMENSIONS,
  orientationOf,
  VALID_CANVAS_RESOLUTIONS,
  type CanvasResolution,
} from './outputResolution.ts';

/**
 * Stands on the html element, apart from the duration attribute that the contract names for
 * elements in the page.
 */
const DURATION = 'data-composition-duration';

export interface CompositionMetadata {
  compositionId: string | null;
  /** Seconds. */
  compositionDuration: number | null;
  variables: CompositionVariable[];
}

/**
 * Throws on a blank page, where `validateCompositionHtml` reports an error instead.
 */
export function extractCompositionMetadata(html: string): CompositionMetadata {
  const page = readPage(html);
  if (!page) throw new Error('extractCompositionMetadata: input HTML is empty or could not be parsed');
  const { documentElement } = page;
  // A missing attribute becomes NaN and then null, as does 0. A trailing unit is dropped, so "12s"
  // is 12, and a negative number is kept for the validation to complain about.
  const seconds = Number.parseFloat(documentElement.getAttribute(DURATION) ?? '');
  // The html element names a composition too, so the parser takes that for the root and looks into no template.
  const inTemplate = page.querySelector('template')?.querySelector(`[${ATTRIBUTE.compositionId}]`);
  // A root in the first template wins over one in the open page. The html element has to be
  // excluded, or it would be found first and its variables read twice.
  const root = inTemplate ?? page.querySelector(`:not(html)[${ATTRIBUTE.compositionId}]`);
  return {
    compositionId: documentElement.getAttribute(ATTRIBUTE.compositionId),
    compositionDuration: Number.isFinite(seconds) && seconds !== 0 ? seconds : null,
    variables: mergeVariables(readVariables(documentElement), root ? readVariables(root) : []),
  };
}

/**
 * `valid` depends on the errors alone; a page with nothing but warnings is still valid.
 */
export interface PageValidation {
  valid: boolean;
  errors: string[];
  warnings: string[];
}

/**
 * Gathers all that it finds instead of stopping at the first error, except for a blank page, where
 * there is nothing further to look at.
 */
export function validateCompositionHtml(html: string): PageValidation {
  const page = readPage(html);
  if (!page) return { valid: false, errors: ['Composition HTML is empty or could not be parsed'], warnings: [] };
  const { documentElement } = page;
  const errors: string[] = [];
  const warnings: string[] = [];
  if (!documentElement.hasAttribute(ATTRIBUTE.compositionId))
    errors.push('Missing data-composition-id attribute on <html> element');
  const duration = documentElement.getAttribute(DURATION);
  if (duration === null) errors.push('Missing data-composition-duration attribute on <html> element');
  else if (!(Number.parseFloat(duration) > 0 && Number.isFinite(Number.parseFloat(duration))))
    errors.push('data-composition-duration must be a positive finite number');
  if (!page.getElementById('stage')) errors.push('Missing #stage element');
  // This pattern and the next run over the raw text of the page, so visible words and script text
  // count as much as attributes.
  if (/\son\w+\s*=/i.test(html)) errors.push('Inline event handlers (onclick, onload, etc.) not allowed');
  if (/javascript\s*:/i.test(html)) errors.push('javascript: URLs not allowed');

  const scripts = page.querySelectorAll('script');
  if (scripts.length > 2) warnings.push('Multiple script tags detected - only GSAP CDN and main script expected');
  // A script with a src has its code elsewhere, so only inline ones are parsed.
  for (const script of scripts.filter((element) => !element.hasAttribute('src'))) {
    const found = validateCompositionGsap(script.textContent);
    errors.push(...found.errors);
    warnings.push(...found.warnings);
  }
  return { valid: errors.length === 0, errors, warnings };
}

function validateCompositionGsap(script: string): Pick<PageValidation, 'errors' | 'warnings'> {
  if (!parseScript(script)) return { errors: ['The composition script has a syntax error'], warnings: [] };
  // A script that makes no timeline has nothing to pause and passes. The test goes by the text
  // alone, and `paused: true` may stand anywhere in the script.
  const isPaused = !/\bgsap\.timeline\b/.test(script) || /\bpaused\s*:\s*true\b/.test(script);
  return { errors: [], warnings: isPaused ? [] : ['The GSAP timeline is not paused: it plays before it is sought'] };
}

/** The preset that a page in the stage form is laid out for. */
export function stageResolutionOf(page: HtmlDocument, css: string): CanvasResolution {
  const inline = page.getElementById('stage')?.getAttribute('style') ?? '';
  // The name must open the style or follow a semicolon or a space, so "max-width" is not taken for
  // "width". What cannot be found gives NaN.
  const size = (name: string) =>
    Number.parseInt(new RegExp(`(?:^|[;\\s])${name}\\s*:\\s*(\\d+)`, 'i').exec(inline)?.[1] ?? '', 10);
  const [width, height] = [size('width'), size('height')];
  // Both sides are needed: "width: 100%" alone reads as 100 with no height, and the stylesheet is
  // asked next.
  if (width && height) return presetFor(width, height);

  // The first #stage rule that tells both sides in pixels decides; one that tells a single side is
  // passed over.
  for (const [, body = ''] of css.matchAll(/#stage\s*\{([^}]*)\}/g)) {
    const sizes = [...body.matchAll(/(width|height):\s*(\d+)px/g)].map(([, name, pixels]) => ({
      name,
      pixels: Number(pixels),
    }));
    const first = sizes[0];
    // The first size of the other name, so width and height may come in either order.
    const other = sizes.find(({ name }) => name !== first?.name);
    if (first && other)
      return first.name === 'width' ? presetFor(first.pixels, other.pixels) : presetFor(other.pixels, first.pixels);
  }
  return 'portrait';
}

/** The preset that a page names itself, or that fits the size it tells; null where it does neither. */
export function documentResolutionOf({ documentElement }: HtmlDocument): CanvasResolution | null {
  const named = VALID_CANVAS_RESOLUTIONS.find((name) => name === documentElement.getAttribute('data-resolution'));
  if (named) return named;
  // A missing or unreadable size is NaN, which fails the test below just as 0 does.
  const [width, height] = ['data-composition-width', 'data-composition-height'].map((name) =>
    pixelsOf(documentElement, name),
  );
  return width && height ? presetFor(width, height) : null;
}

const pixelsOf = (element: HtmlElement, name: string) => Number.parseInt(element.getAttribute(name) ?? '', 10);

/** The preset of the same shape whose size is nearest. */
function presetFor(width: number, height: number): CanvasResolution {
  const shape = orientationOf(width, height);
  const [usual, large] = [CANVAS_DIMENSIONS[shape], CANVAS_DIMENSIONS[`${shape}-4k`]];
  // Only widths are compared, since the shape is settled. For a landscape page the middle is 2880:
  // that width is 960 from both and stays with the smaller preset, and 2881 goes to the 4k one.
  return width - usual.width > large.width - width ? `${shape}-4k` : shape;
}

function readPage(html: string): HtmlDocument | null {
  return html.trim() === '' ? null : parseComposition(html);
}
