/** A page as the rules read it, parsed once for all of them. */
import { elementsIn, type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import {
  inlineBlock,
  once,
  scriptBlock,
  styleBlock,
  type CodeBlock,
  type ScriptBlock,
  type StyleBlock,
} from './codeBlocks.ts';
import { readDeclared, type Declared } from './declared.ts';
import type { LintFinding, LintOptions } from './finding.ts';
import { createLineIndex, snippetOf, type Place } from './places.ts';
import type { Found } from './rule.ts';

export interface LintContext {
  html: string;
  page: HtmlDocument;
  /** Where selectors look: the page, or the template that it is written as. */
  document: Pick<HtmlDocument, 'getElementById' | 'querySelector' | 'querySelectorAll'>;
  /** In source order. Of a page that is written as a template, what stands in it. */
  elements: readonly HtmlElement[];
  /** What its style sheets and its elements declare. */
  declared: () => readonly Declared[];
  /** Those of the page, then linked ones. */
  styles: readonly StyleBlock[];
  scripts: readonly ScriptBlock[];
  /** The film's or scene's own element: without an id where the page has no composition. */
  root: HtmlElement | null;
  rootCompositionId: string | null;
  options: LintOptions;
  /** An element's start tag as written. */
  tagText: (element: HtmlElement) => string;
  locate: (block: CodeBlock, offset: number | undefined) => (Place & { file?: string }) | undefined;
  place: (found: Found) => Omit<LintFinding, 'code' | 'severity'>;
}

export function readPage(html: string, options: LintOptions = {}): LintContext {
  const page = parseComposition(html);
  const template = page.openTemplate;
  const root = findRoot(template ?? page.body);
  const elements = [...elementsIn(template ?? page.documentElement)].filter(isWritten);
  if (!template && isWritten(page.documentElement)) elements.unshift(page.documentElement);

  const placeAt = createLineIndex(html);
  const file = options.filePath === undefined ? {} : { file: options.filePath };
  const tagText = (element: HtmlElement) => {
    const tag = element.sourceCodeLocation?.startTag;
    return tag ? html.slice(tag.startOffset, tag.endOffset) : '';
  };

  const locate: LintContext['locate'] = (block, offset) => {
    if (offset === undefined || offset < 0 || offset > block.content.length) return undefined;
    if (block.contentStart !== null) return { ...placeAt(block.contentStart + offset), ...file };
    return { ...createLineIndex(block.content)(offset), ...(block.file === undefined ? {} : { file: block.file }) };
  };

  const styles = [
    ...elements.filter(({ tagName }) => tagName === 'style').map((element) => styleBlock(inlineBlock(html, element))),
    ...(options.externalStyles ?? []).map(({ href, content, file: linked }) =>
      styleBlock({ element: null, type: '', content, contentStart: null, file: linked ?? href }),
    ),
  ];

  return {
    html,
    page,
    document: template
      ? {
          getElementById: (id) => elements.find((element) => element.id === id) ?? null,
          querySelector: (selector) => template.querySelector(selector),
          querySelectorAll: (selector) => template.querySelectorAll(selector),
        }
      : page,
    elements,
    declared: once(() => readDeclared(styles, elements)),
    styles,
    scripts: [
      ...elements
        .filter((element) => element.tagName === 'script' && !element.hasAttribute('src'))
        .map((element) => scriptBlock(inlineBlock(html, element))),
      ...(options.externalScripts ?? []).map(({ attrs, content, file: linked }) => {
        const type = /(?:^|\s)type\s*=\s*["']?([^\s"']+)/i.exec(attrs)?.[1]?.toLowerCase() ?? '';
        return scriptBlock({ element: null, type, content, contentStart: null, ...(linked ? { file: linked } : {}) });
      }),
    ],
    root,
    rootCompositionId: root?.getAttribute(ATTRIBUTE.compositionId) ?? null,
    options,
    tagText,
    locate,
    place({ element, ...found }) {
      if (!element) return found;
      const offset = element.sourceCodeLocation?.startOffset;
      return {
        ...(element.id === '' ? {} : { elementId: element.id }),
        snippet: snippetOf(tagText(element)),
        ...(offset === undefined ? {} : { ...placeAt(offset), ...file }),
        ...found,
      };
    },
  };
}

/** Parsing adds an html, a head and a body that nobody wrote. */
function isWritten(element: HtmlElement): boolean {
  return Boolean(element.sourceCodeLocation);
}

const NO_ROOTS = new Set(['script', 'style', 'meta', 'link', 'title', 'template', 'svg']);

/** The player takes the first composition that stands in no other; without one, the first thing that could be it. */
function findRoot(around: HtmlElement | null): HtmlElement | null {
  if (!around || around.hasAttribute(ATTRIBUTE.compositionId)) return around;
  let first: HtmlElement | null = null;
  for (const element of around.tagName === 'template' ? elementsIn(around) : outsideTemplates(around)) {
    if (element.hasAttribute(ATTRIBUTE.compositionId)) return element;
    if (!NO_ROOTS.has(element.tagName)) first ??= element;
  }
  return first;
}

function* outsideTemplates(parent: HtmlElement): Generator<HtmlElement> {
  for (const child of parent.children) {
    if (child.tagName === 'template') continue;
    yield child;
    if (child.tagName !== 'svg') yield* outsideTemplates(child);
  }
}
