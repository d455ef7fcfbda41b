/** Whether a selector means the page's root, its body or its html element. Only these three are known, so it may not be told. */
import parseSelector, { type Node, type Pseudo, type Selector } from 'postcss-selector-parser';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { classesOf } from './elements.ts';

/**
 * Matches a parsed selector against one element and answers true, false or unknown, where unknown
 * means that the page as written cannot settle it. The work runs from right to left: matchSelector
 * takes the last compound, matchCompound tests its parts, and matchAround tries the rest on the
 * ancestors by calling matchSelector again. The helpers all and any join the partial answers
 * without turning an unknown into a certain one. Beside the answer travels a flag for selectors
 * that single out the element itself; for these, a missing class or attribute gives unknown
 * instead of false.
 */
export type Answer = boolean | 'unknown';

interface Match {
  answer: Answer;
  /** The element is meant by its own name: its id, its class, or a place that only it has. */
  named: boolean;
}

/**
 * Returns one selector for each part of a comma list, or null for text that the parser rejects.
 */
export function parseSelectors(text: string): Selector[] | null {
  try {
    return parseSelector().astSync(text, { lossless: false }).nodes;
  } catch {
    return null;
  }
}

export function matchesSelector(selector: Selector, element: HtmlElement): Answer {
  return matchSelector(selector.nodes, element, false).answer;
}

/**
 * Splits at the last combinator: in "html > body.dark" the compound is body.dark and the left part
 * is html. Comments are dropped, and a selector with nothing after its combinator gives unknown.
 */
function matchSelector(nodes: readonly Node[], element: HtmlElement, wanted: boolean): Match {
  const combinatorAt = nodes.findLastIndex(({ type }) => type === 'combinator');
  const compound = nodes.slice(combinatorAt + 1).filter(({ type }) => type !== 'comment');
  if (compound.length === 0) return { answer: 'unknown', named: false };

  const matched = matchCompound(compound, element, wanted);
  // A false compound settles the answer, so the left part is not tried. The flag falls with it: a
  // selector that cannot match names nothing.
  if (matched.answer === false || combinatorAt === -1)
    return { ...matched, named: matched.named && matched.answer !== false };
  const left = nodes.slice(0, combinatorAt);
  // The descendant combinator is white space, which trim turns into an empty string; matchAround
  // expects it in that form.
  const answer = all([matched.answer, matchAround(left, nodes[combinatorAt]!.value?.trim() ?? '', element)]);
  return { answer, named: matched.named && answer !== false };
}

/**
 * Tests strictly first, and softens the result only if some part names the element or the caller
 * already wants it. For a body with the id main, "#main.dark" gives unknown, while ".dark" alone
 * gives false.
 */
function matchCompound(compound: readonly Node[], element: HtmlElement, wanted: boolean): Match {
  const tests = compound.map((node) => matchSimple(node, element, false));
  const named = wanted || tests.some((test) => test.named);
  if (!named) return { answer: all(tests.map(({ answer }) => answer)), named };
  // A script may add the class or the attribute that is still missing.
  const answers = compound.map((node, index): Answer => {
    const { answer } = tests[index]!;
    if (answer !== false) return answer;
    if (['id', 'class', 'attribute'].includes(node.type)) return 'unknown';
    // A functional pseudo is tried again as wanted, so "#main:is(.dark)" becomes unknown as well.
    // A wrong tag stays false, since a class added later cannot change it.
    return node.type === 'pseudo' ? matchSimple(node, element, true).answer : false;
  });
  return { answer: all(answers), named };
}

function matchSimple(node: Node, element: HtmlElement, wanted: boolean): Match {
  const isNamed = (answer: boolean): Match => ({ answer, named: answer });
  const isLike = (answer: Answer): Match => ({ answer, named: false });
  switch (node.type) {
    case 'id':
      return isNamed(element.id === node.value);
    case 'class':
      return isNamed(classesOf(element).includes(node.value));
    case 'tag':
      return isLike(element.tagName === node.value.toLowerCase());
    case 'universal':
      // A "|" means a namespace, which is not looked into here.
      return isLike(String(node).includes('|') ? 'unknown' : true);
    case 'attribute':
      return isLike(
        matchesAttribute(element.getAttribute(node.attribute), node.operator, node.value, node.insensitive),
      );
    case 'pseudo':
      return matchPseudo(node, element, wanted);
    default:
      return isLike('unknown');
  }
}

/**
 * An absent attribute fails under every operator. An empty part matches nothing for ^=, $= and *=,
 * as in CSS, although startsWith, endsWith and includes would accept it.
 */
function matchesAttribute(held: string | null, operator = '', wanted = '', insensitive = false): Answer {
  if (held === null) return false;
  const [value, part] = insensitive ? [held.toLowerCase(), wanted.toLowerCase()] : [held, wanted];
  switch (operator) {
    case '':
      return true;
    case '=':
      return value === part;
    case '^=':
      return part !== '' && value.startsWith(part);
    case '$=':
      return part !== '' && value.endsWith(part);
    case '*=':
      return part !== '' && value.includes(part);
    case '~=':
      return value.split(/\s+/).includes(part);
    case '|=':
      return value === part || value.startsWith(`${part}-`);
    default:
      return 'unknown';
  }
}

const PSEUDO_ELEMENT = /^(?:::|:(?:before|after|first-letter|first-line)$)/;

function matchPseudo({ value, nodes }: Pseudo, element: HtmlElement, wanted: boolean): Match {
  const name = value.toLowerCase();
  // The selector then styles a generated or partial box, not the element itself.
  if (PSEUDO_ELEMENT.test(name)) return { answer: false, named: false };
  if (name === ':is' || name === ':where') {
    const matches = nodes.map((selector) => matchSelector(selector.nodes, element, wanted));
    const answer = any(matches.map((match) => match.answer));
    // A true alternative names the element even if it is a mere tag, as in :is(body).
    return { answer, named: answer === true || matches.some((match) => match.named) };
  }
  if (name === ':root') return { answer: element.tagName === 'html', named: element.tagName === 'html' };
  const place = String(nodes[0] ?? '').trim();
  // In a parsed page body is the second child of html, after head. So 2 is true, 3 is false, and a
  // formula such as 2n falls through to unknown.
  if (name === ':nth-child' && element.tagName === 'body' && /^[1-9]\d*$/.test(place)) {
    return { answer: place === '2', named: place === '2' };
  }
  return { answer: 'unknown', named: false };
}

/** The part left of a combinator, tried on what stands around the element. */
function matchAround(nodes: readonly Node[], combinator: string, element: HtmlElement): Answer {
  // The child combinator asks the parent alone, the descendant one every ancestor. At html there
  // is none, and any of an empty list is false.
  if (combinator === '>' || combinator === '') {
    const answers: Answer[] = [];
    for (let at = element.parentElement; at; at = at.parentElement) {
      answers.push(matchSelector(nodes, at, false).answer);
      if (combinator === '>') break;
    }
    return any(answers);
  }
  // Sibling combinators are left. The html element has no siblings; for the others they are not
  // looked up.
  return element.tagName === 'html' ? false : 'unknown';
}

/**
 * One false outweighs any unknown, and true needs all of them.
 */
function all(answers: readonly Answer[]): Answer {
  if (answers.includes(false)) return false;
  return answers.every((answer) => answer === true) ? true : 'unknown';
}

/**
 * The mirror of all: one true is enough, and false needs all of them.
 */
function any(answers: readonly Answer[]): Answer {
  if (answers.includes(true)) return true;
  return answers.every((answer) => answer === false) ? false : 'unknown';
}
