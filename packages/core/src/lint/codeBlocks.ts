/** The style sheets and scripts of a page, parsed when a rule first asks. */
import { parse as parseJavaScript, type Program } from 'acorn';
import { parse as parseCss, type Root as StyleSheet } from 'postcss';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { readDeclarations, type Declarations } from '../gsap/declarations.ts';

export interface CodeBlock {
  /** The element that holds it; null for a linked file. */
  element: HtmlElement | null;
  /** For a script: its lower-case `type`, "" where it has none. */
  type: string;
  content: string;
  /** Where the content begins in the page; null for a linked file. */
  contentStart: number | null;
  file?: string;
}

export interface StyleBlock extends CodeBlock {
  /** Null where the text is no style sheet. */
  sheet: () => StyleSheet | null;
}

export interface ScriptBlock extends CodeBlock {
  /** Null where the text does not parse, or is no script. */
  program: () => Program | null;
  declarations: () => Declarations | null;
}

export function inlineBlock(html: string, element: HtmlElement): CodeBlock {
  const { startTag, endTag, endOffset } = element.sourceCodeLocation!;
  const contentStart = startTag!.endOffset;
  return {
    element,
    type: element.getAttribute('type')?.trim().toLowerCase() ?? '',
    content: html.slice(contentStart, endTag?.startOffset ?? endOffset),
    contentStart,
  };
}

export function styleBlock(block: CodeBlock): StyleBlock {
  return { ...block, sheet: once(() => parseStyles(block.content)) };
}

export function scriptBlock(block: CodeBlock): ScriptBlock {
  const program = once(() => (isRun(block) ? parseCode(block) : null));
  return { ...block, program, declarations: once(() => (program() ? readDeclarations(program()!) : null)) };
}

function parseStyles(css: string): StyleSheet | null {
  try {
    return parseCss(css);
  } catch {
    return null;
  }
}

function parseCode(block: CodeBlock): Program | null {
  try {
    return parseRunnable(block);
  } catch {
    return null;
  }
}

/** Throws the parser's syntax error. */
export function parseRunnable(block: CodeBlock): Program {
  return parseJavaScript(block.content, {
    ecmaVersion: 'latest',
    sourceType: block.type === 'module' ? 'module' : 'script',
  });
}

export function once<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined;
  return () => (made ??= { value: make() }).value;
}

function isClassic({ type }: CodeBlock): boolean {
  return type === '' || /^(?:text|application)\/(?:x-)?(?:java|ecma)script$/.test(type);
}

/** Classic scripts and modules: what a browser runs. */
export function isRun(block: CodeBlock): boolean {
  return block.type === 'module' || isClassic(block);
}

/** What several rules need of one page, worked out for the first of them. */
export function keepFor<Subject extends object, Value>(work: (subject: Subject) => Value): (subject: Subject) => Value {
  const known = new WeakMap<Subject, () => Value>();
  return (subject) => {
    const value = known.get(subject) ?? once(() => work(subject));
    known.set(subject, value);
    return value();
  };
}
