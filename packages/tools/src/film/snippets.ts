import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { parseGsapScriptAcornForWrite } from '@vantora/core/gsap/parseScript.ts';
import { createLineIndex } from '@vantora/core/lint/places.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { parse as parseCss, type Rule } from 'postcss';

type SnippetKind = 'markup' | 'style' | 'animation' | 'definition';

/** Whole lines of a file, letter for letter: what an edit has to match. */
export interface Snippet {
  /** File and lines, as in "index.html:12-30". */
  id: string;
  file: ProjectPath;
  startLine: number;
  endLine: number;
  code: string;
  kind: SnippetKind[];
  /** Numbers of the targets that it shapes, from 1. */
  targets: number[];
  /** The code stands in its file once. */
  uniqueInFile: boolean;
}

export type ReadText = (file: ProjectPath) => Promise<string | null>;

/** An element with more lines than this is shown by its opening tag. */
const longestMarkup = 24;

/** The lines that shape an element: its markup, the style rules that match it, and the calls that animate it. */
export async function snippetsOf(
  target: PatchTarget,
  number: number,
  { read, descendants }: { read: ReadText; descendants: boolean },
): Promise<Snippet[]> {
  const file = target.sourceFile ?? FILM_PAGE;
  const page = await parsedPage(file, read);
  const element = page?.source.find(target);
  if (!page || !element) return [];
  const { html } = page;
  const family = [element, ...(descendants ? elementsIn(element) : [])];
  const found: Snippet[] = [];
  const add = (path: ProjectPath, text: string, range: Range, kind: SnippetKind) =>
    found.push(cutLines(path, text, range, { kind: [kind], targets: [number] }));

  const { startOffset, endOffset, startTag, startLine, endLine } = element.sourceCodeLocation!;
  const isLong = endLine - startLine > longestMarkup;
  add(file, html, { start: startOffset, end: isLong && startTag ? startTag.endOffset : endOffset }, 'markup');

  for (const one of page.code) {
    const { text, start, path, kind, pieces } = one;
    const whole = path === file ? html : text;
    const ranges: Range[] = pieces.filter(({ selector }) => isAnyOf(family, selector));
    const needed = 'definitionsOf' in one ? ranges.flatMap(one.definitionsOf) : [];
    for (const range of [...ranges, ...needed])
      add(
        path,
        whole,
        { start: start + range.start, end: start + range.end },
        ranges.includes(range) ? kind : 'definition',
      );
  }
  return found;
}

interface Range {
  start: number;
  end: number;
}

/** A reader serves one question, which may be about hundreds of elements: each page is parsed once for them all. */
const parsed = new WeakMap<ReadText, Map<ProjectPath, ReturnType<typeof parsePage>>>();

export function parsedPage(file: ProjectPath, read: ReadText) {
  const pages = parsed.get(read) ?? new Map<ProjectPath, ReturnType<typeof parsePage>>();
  const page = pages.get(file) ?? parsePage(file, read);
  parsed.set(read, pages.set(file, page));
  return page;
}

async function parsePage(file: ProjectPath, read: ReadText) {
  const html = await read(file);
  if (html === null) return undefined;
  const source = openSource(html);
  const code = (await codeOf(file, html, source.page, read)).map(async (one) => {
    const pieces = one.kind === 'style' ? rulesIn(one.text) : tweensIn(one.text);
    if (one.kind !== 'animation' || pieces.length === 0) return { ...one, pieces };
    const { definitionFinder } = await import('./definitions.ts');
    return { ...one, pieces, definitionsOf: definitionFinder(one.text) };
  });
  return { html, source, code: await Promise.all(code) };
}

interface Code {
  path: ProjectPath;
  text: string;
  /** Where it begins in its file. */
  start: number;
  kind: 'style' | 'animation';
}

async function codeOf(file: ProjectPath, html: string, page: HtmlDocument, read: ReadText): Promise<Code[]> {
  // A scene may stand in a template, where a selector finds nothing.
  const blocks = [...elementsIn(page.documentElement)].filter((one) => one.matches('style, script:not([src])'));
  const inline = blocks.flatMap((block): Code[] => {
    const { startTag, endTag, endOffset } = block.sourceCodeLocation ?? {};
    if (!startTag) return [];
    const [start, end] = [startTag.endOffset, endTag?.startOffset ?? endOffset];
    return [
      { path: file, text: html.slice(start, end), start, kind: block.tagName === 'style' ? 'style' : 'animation' },
    ];
  });
  const linked = filesNamedIn(html, file).filter(({ kind }) => kind === 'style' || kind === 'script');
  const texts = await Promise.all(linked.map(({ path }) => read(path)));
  const other = linked.flatMap(({ path, kind }, index): Code[] => {
    const text = texts[index] ?? null;
    return text === null ? [] : [{ path, text, start: 0, kind: kind === 'style' ? 'style' : 'animation' }];
  });
  return [...inline, ...other];
}

const isAnyOf = (elements: readonly HtmlElement[], selector: string) => {
  try {
    return elements.some((element) => element.matches(selector));
  } catch {
    return false; // only a browser knows it
  }
};

function rulesIn(css: string) {
  const rules: Rule[] = [];
  try {
    parseCss(css).walkRules((rule) => void rules.push(rule));
  } catch {
    return [];
  }
  return rules.flatMap(({ selector, source }) =>
    selector !== '*' && source?.start && source.end
      ? [
          {
            selector: selector.replaceAll(/::?[\w-]+(?:\([^)]*\))?/g, ''),
            start: source.start.offset,
            end: source.end.offset,
          },
        ]
      : [],
  );
}

function tweensIn(script: string) {
  const calls = script.includes('gsap') ? (parseGsapScriptAcornForWrite(script)?.located ?? []) : [];
  return calls
    .filter(({ animation }) => !animation.hasUnresolvedSelector)
    .map(({ animation: { targetSelector: selector }, call: { node, ancestors } }) => {
      // In a chain each call's node begins with the first one.
      const { property } = node.callee as unknown as { property?: { start: number } };
      const statement = ancestors.findLast(({ type }) => type === 'ExpressionStatement');
      return { selector, start: property?.start ?? statement?.start ?? node.start, end: node.end };
    });
}

/** The lines of a snippet that an earlier answer has named, or nothing when the file has no such lines. */
export async function snippetAt(id: string, read: ReadText): Promise<Snippet | undefined> {
  const [, file = '', first = '', last = ''] = /^(.+):(\d+)-(\d+)$/.exec(id) ?? [];
  const text = file ? await read(file) : null;
  const lines = text?.split('\n') ?? [];
  const [startLine, endLine] = [Number(first), Number(last)];
  if (text === null || !(startLine >= 1 && startLine <= endLine && endLine <= lines.length)) return undefined;
  return snippet(file, text, { startLine, endLine }, { kind: [], targets: [] });
}

type About = Pick<Snippet, 'kind' | 'targets'>;

function cutLines(file: ProjectPath, text: string, { start, end }: Range, about: About) {
  const placeOf = createLineIndex(text);
  return snippet(
    file,
    text,
    { startLine: placeOf(start).line, endLine: placeOf(Math.max(start, end - 1)).line },
    about,
  );
}

function snippet(
  file: ProjectPath,
  text: string,
  lines: Pick<Snippet, 'startLine' | 'endLine'>,
  about: About,
): Snippet {
  const { startLine, endLine } = lines;
  const code = text
    .split('\n')
    .slice(startLine - 1, endLine)
    .join('\n');
  const uniqueInFile = text.indexOf(code) === text.lastIndexOf(code);
  return { id: `${file}:${startLine}-${endLine}`, file, startLine, endLine, code, ...about, uniqueInFile };
}

/** One snippet for lines that touch, so that nothing is told twice. */
export async function mergeSnippets(snippets: readonly Snippet[], read: ReadText): Promise<Snippet[]> {
  const sorted = snippets.toSorted((a, b) => a.file.localeCompare(b.file) || a.startLine - b.startLine);
  const merged: Snippet[] = [];
  for (const next of sorted) {
    const last = merged.at(-1);
    if (last?.file !== next.file || next.startLine > last.endLine + 1) {
      merged.push(next);
      continue;
    }
    const lines = { startLine: last.startLine, endLine: Math.max(last.endLine, next.endLine) };
    const about = {
      kind: [...new Set([...last.kind, ...next.kind])],
      targets: [...new Set([...last.targets, ...next.targets])],
    };
    merged[merged.length - 1] = snippet(last.file, (await read(last.file)) ?? '', lines, about);
  }
  return merged;
}

/** Lines that no answer could hold come in pieces, each with an id of its own. */
function splitLong({ code, file, startLine, ...about }: Snippet, maxBytes: number): Snippet[] {
  const pieces: string[][] = [];
  let left = -1;
  for (const line of code.split('\n')) {
    left -= Buffer.byteLength(line) + 1;
    if (left < 0) {
      pieces.push([]);
      left = maxBytes - Buffer.byteLength(line) - 1;
    }
    pieces.at(-1)!.push(line);
  }
  if (pieces.length === 1) return [{ ...about, code, file, startLine }];
  let next = startLine;
  return pieces.map((lines) => {
    const [first, last] = [next, next + lines.length - 1];
    next = last + 1;
    const id = `${file}:${first}-${last}`;
    return { ...about, id, file, startLine: first, endLine: last, code: lines.join('\n') };
  });
}

/** The shortest first, so that one long script does not push out everything else. */
export function fitSnippets(whole: readonly Snippet[], maxBytes: number) {
  const snippets = whole.flatMap((snippet) => splitLong(snippet, maxBytes));
  // A line that is longer than a whole answer is cut off: its beginning is better than nothing.
  for (const one of snippets)
    if (Buffer.byteLength(one.code) > maxBytes)
      one.code = `${Buffer.from(one.code)
        .subarray(0, maxBytes - 16)
        .toString()
        .replace(/\uFFFD$/, '')}…`;
  let left = maxBytes;
  const fitting = new Set(
    snippets
      .toSorted((a, b) => a.code.length - b.code.length)
      .filter(({ code }) => (left -= Buffer.byteLength(code)) >= 0),
  );
  return {
    kept: snippets.filter((snippet) => fitting.has(snippet)),
    omitted: snippets.filter((snippet) => !fitting.has(snippet)).map(({ id }) => id),
  };
}
