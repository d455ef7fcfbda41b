/** What keeps a film from playing, in one sentence each. */
import { parse } from 'acorn';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { inlineScripts } from '../source/timelineScript.ts';
import { filesNamedIn } from '../references/filesNamedIn.ts';
import type { ReferenceKind } from '../references/places.ts';
import { folderOf, isRelativeReference, resolveProjectPath } from '../references/projectPaths.ts';

/**
 * Only `message` is set on every problem. `kind` and `path` come with a missing file, and `line`
 * with a broken script or with a missing file whose element has a known place in the source.
 */
export interface FilmProblem {
  code: 'empty' | 'no_composition_root' | 'missing_file' | 'broken_script' | 'no_timeline';
  message: string;
  /** What a missing file was meant to be, and where. */
  kind?: ReferenceKind;
  path?: string;
  /** From 1. */
  line?: number;
}

const WORDS: Record<ReferenceKind, string> = {
  scene: 'scene',
  video: 'video',
  audio: 'sound',
  image: 'picture',
  script: 'script',
  style: 'style sheet',
  font: 'font',
  other: 'file',
};

/** `has` answers for project paths. An empty list: nothing keeps the page from playing. */
export function checkFilm(html: string, path: string, has: (path: string) => boolean): FilmProblem[] {
  // A blank page is answered at once with this single problem, since otherwise it would also be
  // told that it has no composition root.
  if (html.trim() === '') return [{ code: 'empty', message: `${path} is empty.` }];
  const page = parseComposition(html);
  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  const problems: FilmProblem[] = [];
  if (!root) {
    const message = `${path} has no element with data-composition-id, so there is no film to play.`;
    problems.push({ code: 'no_composition_root', message });
  }

  // Keeps a file that is named several times from being reported more than once.
  const told = new Set<string>();
  for (const { path: file, kind, element } of filesNamedIn(html, path, has)) {
    if (has(file) || told.has(file)) continue;
    told.add(file);
    const line = element?.sourceCodeLocation?.startLine;
    // Every attribute of the element is tried, and the first that names an existing file once its
    // sign is kept replaces the plain "is missing" message.
    const cut = element?.attrs.map(({ value }) => cutAddress(value, path, has)).find(Boolean);
    const message = cut ?? `The ${WORDS[kind]} ${file} is missing.`;
    problems.push({ code: 'missing_file', kind, path: file, message, ...(line === undefined ? {} : { line }) });
  }

  const scripts = inlineScripts(html);
  for (const { text, start } of scripts) {
    const failure = syntaxError(text);
    if (!failure) continue;
    const line = html.slice(0, start).split('\n').length + failure.line - 1;
    const message = `The script of ${path} does not run: ${failure.message} in line ${line}.`;
    problems.push({ code: 'broken_script', message, line });
  }

  // The name may stand in a different script from the one that makes the timeline, so all scripts
  // are searched together.
  const registers = scripts.some(({ text }) => text.includes('__timelines'));
  if (scripts.some(({ text }) => text.includes('gsap.timeline')) && !registers) {
    const message = `The animations of ${path} do not play, since its timeline is not put into window.__timelines.`;
    problems.push({ code: 'no_timeline', message });
  }
  return problems;
}

/** A browser takes what follows these signs for no part of the name, so "Take #3.mp4" is looked for as "Take ". */
function cutAddress(address: string, page: string, has: (path: string) => boolean): string | null {
  const sign = /[?#]/.exec(address)?.[0];
  // The address is resolved whole, with its sign as a plain character, so a file is found here
  // only if its real name contains that sign.
  const file = sign && isRelativeReference(address) && resolveProjectPath(folderOf(page), address.trim());
  if (!file || !has(file)) return null;
  const escape = encodeURIComponent(sign);
  return `${file} is not found by its address, which ends at the "${sign}". Write ${escape} in its place.`;
}

function syntaxError(script: string): { message: string; line: number } | null {
  try {
    parse(script, { ecmaVersion: 'latest', sourceType: 'script' });
    return null;
  } catch (failure) {
    // Anything but a syntax error is a failure of the check itself and must not be blamed on the
    // film.
    if (!(failure instanceof SyntaxError)) throw failure;
    const line = 'loc' in failure ? (failure.loc as { line: number }).line : 1;
    // Acorn ends its message with a position such as "(2:8)" that counts within the script. It is
    // cut off because the caller tells the line within the page.
    return { line, message: failure.message.replace(/ \(\d+:\d+\)$/, '').toLowerCase() };
  }
}
