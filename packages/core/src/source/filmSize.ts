/** How large and how long a film is, in its text. */
import { elementsIn, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import postcss from 'postcss';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric, parsePixels } from '../contract/startExpression.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { openSource, type OpenSource } from './openSource.ts';

const rootOf = ({ page }: OpenSource) => page.querySelector(`[${names.compositionId}]`);

/** Null for a page that declares none. */
export function readFilmSize(html: string): Size | null {
  const root = rootOf(openSource(html));
  const [width, height] = [names.width, names.height].map((name) => parsePixels(root?.getAttribute(name)));
  return width && height ? { width, height } : null;
}

/** Whatever was as large as the film is as large as the new one: its own elements, its mounts, and the page around them. */
export function rewriteCompositionSize(html: string, was: Size, now: Size): string {
  const source = openSource(html);
  const resized = (declarations: string) =>
    declarations.replaceAll(
      /((?:^|[\s;{"'])(?:min-|max-)?(width|height)\s*:\s*)([\d.]+)(?=px)/gi,
      (all, name, side, pixels) => {
        const own = (side as string).toLowerCase() as keyof Size;
        return Number(pixels) === was[own] ? `${name}${now[own]}` : all;
      },
    );
  const selectors = new Set(['html', 'body', ':root']);
  for (const element of elementsIn(source.page.documentElement)) {
    const declared = (side: keyof Size) => parsePixels(element.getAttribute(names[side])) === was[side];
    if (!declared('width') || !declared('height')) continue;
    source.setAttribute(element, names.width, String(now.width));
    source.setAttribute(element, names.height, String(now.height));
    source.editTag(element, resized);
    const composition = element.getAttribute(names.compositionId);
    if (element.id) selectors.add(`#${element.id}`);
    if (composition) selectors.add(`#${composition}`).add(`[${names.compositionId}=${composition}]`);
  }

  for (const style of source.page.querySelectorAll('style')) {
    const { startTag, endTag } = style.sourceCodeLocation ?? {};
    if (!startTag || !endTag) continue;
    const css = html.slice(startTag.endOffset, endTag.startOffset);
    try {
      postcss.parse(css).walkRules((rule) => {
        if (!rule.selectors.some((selector) => selectors.has(selector.replaceAll(/["']/g, '')))) return;
        const [from, to] = [rule.source!.start!.offset, rule.source!.end!.offset];
        source.editRange(startTag.endOffset + from, startTag.endOffset + to, resized(css.slice(from, to)));
      });
    } catch {
      continue; // no browser reads it either
    }
  }
  return source.text();
}

/** A film that says how long it is grows with what is put beyond its end, which would else be neither seen nor listed. */
export function lengthenFilm(source: OpenSource, end: Seconds): void {
  const root = rootOf(source);
  const declared = parseNumeric(root?.getAttribute(names.duration));
  if (!root || declared === null || roundForSource(end) <= declared) return;
  const own = root.querySelector('*') ? (lengthBefore(root) ?? declared) : 0; // one that is empty has no end of its own
  setLength(source, root, roundForSource(end), own);
}

/** What fills the picture or the ears: what stands behind a mere title goes on when the title has gone. */
const FOOTAGE = ['video', 'img', 'audio', `[${names.compositionSrc}]`, `[${names.compositionFile}]`]
  .map((what) => `${what}[${names.start}]`)
  .join();
/** Less than a frame, seconds. */
const TOLERANCE = 0.02;

/** Whether a film is as long as its footage and scenes: it then gets shorter with them. */
export function endsWithFootage(source: OpenSource): boolean {
  const root = rootOf(source);
  const declared = parseNumeric(root?.getAttribute(names.duration));
  return root !== null && declared !== null && Math.abs(endOfClips(source, root, FOOTAGE) - declared) < TOLERANCE;
}

/**
 * What the film has grown with is shorter now, or gone: it ends with its last clip again, and before its own end only where
 * footage `led` to that.
 */
export function endWithClips(source: OpenSource, led: boolean): void {
  const root = rootOf(source);
  const own = root ? lengthBefore(root) : undefined;
  if (!root || (own === undefined && !led)) return;
  const length = roundForSource(Math.max(led ? 0 : own!, endOfClips(source, root, `[${names.start}]`)));
  if (length > 0 && length < Number(root.getAttribute(names.duration))) setLength(source, root, length, own ?? length);
}

function endOfClips({ page }: OpenSource, root: HtmlElement, which: string): Seconds {
  const resolver = createRuntimeStartTimeResolver({ documentRef: page });
  const ends = [...root.querySelectorAll(which)].map(
    (clip) => resolver.resolveStartForElement(clip) + (resolver.resolveDurationForElement(clip) ?? Infinity),
  );
  return Math.max(0, ...ends);
}

/** Of a film that ends with its clips: how long it is at least. Nothing where somebody has given it another length since. */
export function lengthBefore(root: HtmlElement): Seconds | undefined {
  const [own, now] = (root.getAttribute(names.grown) ?? '').split(' ').map(Number);
  return now === parseNumeric(root.getAttribute(names.duration)) ? own : undefined;
}

function setLength(source: OpenSource, root: HtmlElement, length: Seconds, own: Seconds): void {
  source.setAttribute(root, names.duration, String(length));
  source.setAttribute(root, names.grown, length > own ? `${own} ${length}` : null);
}
