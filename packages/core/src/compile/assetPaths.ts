/** Relative addresses of a mounted file, rewritten so that they lead to the same place from the page's folder. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';

/** `xlink:href` is "href" to the parser. */
const ADDRESS_ATTRIBUTES = ['src', 'href', 'poster', 'data-lottie-src'];
const CSS_URL = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^\s"')]+))\s*\)/gi;

export interface Rebase {
  /** The file's folder and the page's, from the project's root, without slashes at the ends. */
  from: string;
  to: string;
  /** Whether the project has such a file; without it every relative address counts as the file's own. */
  has?: (path: string) => boolean;
}

/** Neither an absolute address, nor one with a scheme, nor a mere fragment. */
export function isRelativeReference(reference: string): boolean {
  return reference !== '' && !/^(?:[a-z][a-z\d+.-]*:|[/\\#?])/i.test(reference);
}

export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

/** A project path without "." and ".." steps; null where it leads out of the project. */
export function resolveProjectPath(folder: string, path: string): string | null {
  const steps: string[] = [];
  for (const step of `${folder}/${path}`.split('/')) {
    if (step === '..') {
      if (steps.pop() === undefined) return null;
    } else if (step !== '' && step !== '.') steps.push(step);
  }
  return steps.join('/');
}

export function rebaseReference(reference: string, { from, to, has }: Rebase): string {
  if (from === to || !isRelativeReference(reference)) return reference;
  const suffixAt = reference.search(/[?#]/);
  const path = suffixAt === -1 ? reference : reference.slice(0, suffixAt);
  const resolved = resolveProjectPath(from.replaceAll(/[%#?]/g, encodeURIComponent), path);
  if (resolved === null) return reference;
  // Many scenes are written with paths from the project's root; those that lead to a file are right as they are.
  if (has && !has(decodePath(resolved))) {
    const fromRoot = resolveProjectPath('', path);
    if (fromRoot !== null && has(decodePath(fromRoot)))
      return relativePath(to, fromRoot) + reference.slice(path.length);
  }
  return relativePath(to, resolved) + reference.slice(path.length);
}

export function rebaseCssUrls(css: string, rebase: Rebase): string {
  return rebase.from === rebase.to ? css : rewriteCssUrls(css, (reference) => rebaseReference(reference, rebase));
}

export function rebaseAssetPaths(root: HtmlElement, rebase: Rebase): void {
  if (rebase.from !== rebase.to) rewriteReferences(root, (reference) => rebaseReference(reference, rebase));
}

/** Hands every address in the subtree to `rewrite`, those of its styles and source sets too. */
export function rewriteReferences(root: HtmlElement, rewrite: (reference: string) => string): void {
  for (const element of [root, ...elementsIn(root)]) {
    if (element.tagName === 'style') element.textContent = rewriteCssUrls(element.textContent, rewrite);
    for (const attribute of element.attrs) {
      const { name, value } = attribute;
      if (ADDRESS_ATTRIBUTES.includes(name)) attribute.value = rewrite(value.trim());
      else if (name === 'style') attribute.value = rewriteCssUrls(value, rewrite);
      else if (name === 'srcset') attribute.value = rewriteSourceSet(value, rewrite);
      else if (name === 'data-color-grading') attribute.value = rewriteGradingLut(value, rewrite);
    }
  }
}

function rewriteCssUrls(css: string, rewrite: (reference: string) => string): string {
  return css.replace(CSS_URL, (whole, double?: string, single?: string, bare?: string) => {
    const written = double ?? single ?? bare ?? '';
    const rewritten = rewrite(written);
    if (rewritten === written) return whole;
    const quote = double === undefined ? (single === undefined ? '' : "'") : '"';
    // A folder's name may hold what would end the address, or the style element.
    const unsafe = quote === '' ? /[\s"'()<>]/g : /["'<>\n\r]/g;
    const escaped = rewritten.replace(unsafe, (sign) => `\\${sign.charCodeAt(0).toString(16).padStart(6, '0')}`);
    return `url(${quote}${escaped}${quote})`;
  });
}

function rewriteSourceSet(sourceSet: string, rewrite: (reference: string) => string): string {
  if (/data:/i.test(sourceSet)) return sourceSet; // their commas are no borders
  return sourceSet.replace(/(^|,)(\s*)([^\s,]+)/g, (_, comma: string, space: string, address: string) => {
    return comma + space + rewrite(address);
  });
}

/** The lookup table of a grading value: `{"lut": "looks/a.cube"}` or `{"lut": {"src": "looks/a.cube"}}`. */
function rewriteGradingLut(value: string, rewrite: (reference: string) => string): string {
  if (!value.trim().startsWith('{')) return value;
  let grading: { lut?: unknown };
  try {
    grading = JSON.parse(value) as { lut?: unknown };
  } catch {
    return value;
  }
  const { lut } = grading;
  if (typeof lut === 'string') grading.lut = rewrite(lut);
  else if (lut && typeof lut === 'object' && 'src' in lut && typeof lut.src === 'string') {
    grading.lut = { ...lut, src: rewrite(lut.src) };
  } else return value;
  return JSON.stringify(grading);
}

function relativePath(fromFolder: string, path: string): string {
  const from = fromFolder.split('/').filter(Boolean);
  const to = path.split('/');
  while (from.length > 0 && from[0] === to[0]) {
    from.shift();
    to.shift();
  }
  return [...from.map(() => '..'), ...to].join('/');
}

/** An address as the name of a file. */
export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
