/**
 * A script that looks an element up and does not find it stops there, and the whole film stands still. So an element that
 * a script reaches for leaves a stand-in when it is deleted: the same names, nothing to see or hear.
 */
import { elementsIn, parseHtmlFragment, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import type { AnyNode } from 'acorn';
import { full } from 'acorn-walk';
import { CANONICAL_AUTHORED_TIMING_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseScript } from '../gsap/locateTweens.ts';

/** What makes a clip of an element, and what makes it load something. */
const OF_CLIPS = [
  ...CANONICAL_AUTHORED_TIMING_ATTRIBUTES,
  names.derivedEnd,
  names.trackKind,
  names.link,
  names.syncOrigin,
  names.audioGroup,
  names.editId,
];
const OF_FILES = [
  'src',
  'srcset',
  'poster',
  names.compositionSrc,
  names.compositionId,
  names.lottieSource,
  names.variableSource,
];

/** Null for markup without an element. */
export function hiddenCopy(markup: string): string | null {
  const [copy] = parseHtmlFragment(markup);
  if (!copy) return null;
  for (const element of [copy, ...elementsIn(copy)]) {
    for (const name of [...OF_CLIPS, ...OF_FILES]) element.removeAttribute(name);
    const styles = parseDeclarations(element.getAttribute('style') ?? '');
    if (element === copy) styles.set('display', 'none');
    const kept = [...styles].filter(([, value]) => !value.includes('url('));
    if (kept.length > 0) element.setAttribute('style', kept.map((pair) => pair.join(': ')).join('; '));
    else element.removeAttribute('style');
  }
  copy.setAttribute(names.hidden, '');
  return copy.outerHTML;
}

/** How each way of looking up reads its argument. */
const QUERIES: Record<string, (wanted: string, element: HtmlElement) => boolean> = {
  getElementById: (id, element) => element.id === id,
  getElementsByClassName: (classes, element) => {
    const own = element.getAttribute('class')?.split(/\s+/) ?? [];
    return classes.split(/\s+/).every((name) => name === '' || own.includes(name));
  },
  getElementsByTagName: (tag, element) => tag === '*' || element.localName === tag.toLowerCase(),
  querySelector: matches,
  querySelectorAll: matches,
};

/** Whether one of a script's look-ups can find the element, or something in it. */
export function scriptReaches(script: string, element: HtmlElement): boolean {
  const program = parseScript(script);
  if (!program) return false;
  const subtree = [element, ...elementsIn(element)];
  const texts: string[] = [];
  const lookUps: { way: string; argument: AnyNode }[] = [];
  full(program, (node) => {
    if (node.type === 'Literal' && typeof node.value === 'string') texts.push(node.value);
    if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return;
    const [{ property }, [argument]] = [node.callee, node.arguments];
    if (argument && property.type === 'Identifier' && Object.hasOwn(QUERIES, property.name))
      lookUps.push({ way: property.name, argument });
  });

  return lookUps.some(({ way, argument }) => {
    const finds = (wanted: string) => subtree.some((part) => QUERIES[way]!(wanted, part));
    if (argument.type === 'Literal') return finds(String(argument.value));
    const beginning = beginningOf(argument)?.replace(/^[#.]/, '');
    // A name that is put together may be any that begins so; one that is handed in, any name that the script holds.
    if (beginning) return subtree.some((part) => namesOf(part).some((name) => name.startsWith(beginning)));
    return texts.filter((text) => /[#.[]/.test(text) || !way.startsWith('query')).some((text) => text && finds(text));
  });
}

function beginningOf(node: AnyNode): string | undefined {
  if (node.type === 'TemplateLiteral') return node.quasis[0]?.value.cooked ?? undefined;
  if (node.type === 'BinaryExpression') return beginningOf(node.left);
  return node.type === 'Literal' ? String(node.value) : undefined;
}

const namesOf = (element: HtmlElement) => [element.id, ...(element.getAttribute('class')?.split(/\s+/) ?? [])];

function matches(selector: string, element: HtmlElement): boolean {
  try {
    return element.matches(selector);
  } catch {
    return false;
  }
}
