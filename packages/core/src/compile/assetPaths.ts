/** Relative addresses of a mounted file, rewritten so that they lead to the same place from the page's folder. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';

const ADDRESS_ATTRIBUTES = ['src', 'href', 'poster', 'xlink:href', 'data-lottie-src'];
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
  const resolved = resolveProjectPath(from, path);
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
  if (rebase.from === rebase.to) return css;
  return css.replace(CSS_URL, (whole, double?: string, single?: string, bare?: string) => {
    const written = double ?? single ?? bare ?? '';
    const rebased = rebaseReference(written, rebase);
    if (rebased === written) return whole;
    const quote = double === undefined ? (single === undefined ? '' : "'") : '"';
    return `url(${quote}${rebased}${quote})`;
  });
}

/** Every address in the subtree, those of its inline styles and source sets too. */
export function rebaseAssetPaths(root: HtmlElement, rebase: Rebase): void {
  if (rebase.from === rebase.to) return;
  for (const element of [root, ...elementsIn(root)]) {
    if (element.tagName === 'style') element.textContent = rebaseCssUrls(element.textContent, rebase);
    for (const attribute of element.attrs) {
      const name = attribute.prefix ? `${attribute.prefix}:${attribute.name}` : attribute.name;
      if (ADDRESS_ATTRIBUTES.includes(name)) attribute.value = rebaseReference(attribute.value.trim(), rebase);
      else if (name === 'style') attribute.value = rebaseCssUrls(attribute.value, rebase);
      else if (name === 'srcset') attribute.value = rebaseSourceSet(attribute.value, rebase);
      else if (name === 'data-color-grading') attribute.value = rebaseGradingLut(attribute.value, rebase);
    }
  }
}

function rebaseSourceSet(sourceSet: string, rebase: Rebase): string {
  if (/data:/i.test(sourceSet)) return sourceSet; // their commas are no borders
  return sourceSet.replace(/(^|,)(\s*)([^\s,]+)/g, (_, comma: string, space: string, address: string) => {
    return comma + space + rebaseReference(address, rebase);
  });
}

/** The lookup table of a grading value: `{"lut": "looks/a.cube"}` or `{"lut": {"src": "looks/a.cube"}}`. */
export function rebaseGradingLut(value: string, rebase: Rebase): string {
  if (!value.trim().startsWith('{')) return value;
  let grading: { lut?: unknown };
  try {
    grading = JSON.parse(value) as { lut?: unknown };
  } catch {
    return value;
  }
  const { lut } = grading;
  if (typeof lut === 'string') grading.lut = rebaseReference(lut, rebase);
  else if (lut && typeof lut === 'object' && 'src' in lut && typeof lut.src === 'string') {
    grading.lut = { ...lut, src: rebaseReference(lut.src, rebase) };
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

function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
