import { kindOfScript } from '@vantora/core/contract/kindOfScript.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readVariables, withoutDefaults } from '@vantora/core/contract/variables.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { elementsIn, HtmlDocument, isElement, isText, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PageEdit } from '@vantora/studio-contracts/preview/requests.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import { animatedStyle } from '../animation/animatedStyle.ts';
import { childrenChange } from './childrenChange.ts';

/** What one element of a running film must become to be as its new text says. */
export type ElementChange = PageEdit['elements'][number];

export interface PageDifference {
  elements: ElementChange[];
  /** Of the page's own sheets, where one rule now holds for more clips, or for fewer. */
  selectors: PageEdit['selectors'];
  /** The timeline script; absent where it need not run anew. */
  script?: {
    before: string;
    after: string;
    /** By edit id: a new script begins from what the file says. */
    authored: Authored;
    /** What it reads from a data script of its page, where that has changed. */
    data?: string;
  };
}

interface Authored {
  /** Every element's `style`. */
  styles: Record<string, string>;
  /** What stands in elements that hold no others with an edit id. */
  inside: Record<string, string>;
}

const TEXT_MARKUP = new Set('a b br em i mark small span strong sub sup u wbr'.split(' '));

/** The library takes these into a transform of its own as a script begins. */
const TAKEN_IN = new Set(['translate', 'rotate', 'scale', 'transform']);

/** They are read as a page is built or loaded, and never again. */
const READ_ONCE =
  /^data-(?:composition-(?:id|src|variables)|variable-values|var-(?:src|text)|width|height|lottie-src)$/;

/** A rule for the pieces of a clip, which had been made for the first alone. */
const SHARED = /:is\((#[^\s,()]+)(?:, #[^\s,()]+)+\)/g;

const MEDIA = new Set(['video', 'audio', 'source']);

/** What one edit leaves is what the next begins with; to read a page takes longer than all else here. */
let lastRead: { text: string; page: HtmlDocument } | undefined;

/**
 * What to change in a running film so that it shows the new text of its page. Null where that takes more than changed
 * attributes, words and tweens: then the page must be loaded anew.
 */
export function diffTexts(before: string, after: string): PageDifference | null {
  const elements: ElementChange[] = [];
  const data: string[] = [];
  const selectors: PageEdit['selectors'] = [];
  let hasNewTargets = false;
  const timeline = findTimelineScript(after);
  const script = { before: findTimelineScript(before)?.text ?? '', after: timeline?.text ?? '' };
  const was = lastRead?.text === before ? lastRead.page : new HtmlDocument(before);
  const page = new HtmlDocument(after);
  lastRead = { text: after, page };
  /** The page was told as it was loaded how these are played. */
  const recordings = new Set(was.querySelectorAll('video, audio').map((medium) => medium.getAttribute('src')));
  if (!compare(was.documentElement, page.documentElement)) return null;
  // Tweens have taken their first or last values from the old styles, and must begin from the new ones.
  const isTaken = ({ vnaId, styles }: ElementChange) => {
    const changed = styles.map(([name]) => name);
    const mayBeNamed = changed.some((name) => script.after.toLowerCase().includes(name.replaceAll('-', '')));
    return changed.some((name) => TAKEN_IN.has(name)) || (mayBeNamed && animatedStyle(after, { vnaId }, changed));
  };
  const readsAnew = data.length > 0 && script.after !== '';
  const isStale = script.after !== '' && (hasNewTargets || elements.some(isTaken));
  const runsAnew = script.after !== script.before || readsAnew || isStale;
  // A module runs only as its page loads.
  if ((runsAnew && timeline?.isModule) || data.length > 1 || (data.length > 0 && !readsAnew)) return null;
  const [read] = data;
  const told = { ...script, authored: authoredIn(page), ...(read !== undefined && { data: read }) };
  return { elements, selectors, ...(runsAnew && { script: told }) };

  /** False: the trees differ in more than can be shown in place. */
  function compare(was: HtmlElement, now: HtmlElement): boolean {
    const written = textIn(after, now);
    if (written !== null && written === textIn(before, was)) return true;
    if (was.tagName !== now.tagName) return false;

    const change = changeOf(was, now);
    // How another recording is played, itself or from a copy, a page is told as it loads.
    if (MEDIA.has(now.tagName) && change?.attributes.some(([name]) => name === 'src')) return false;
    if (change?.attributes.some(([name]) => READ_ONCE.test(name))) return false;
    if (now.tagName === 'script' && !change && kindOfScript(now) === 'data') return data.push(now.textContent) > 0;
    if (was.tagName === 'style' && !change) return compareSheets(was.textContent, now.textContent);
    if (was.tagName === 'script' || was.tagName === 'style') return !change && now.textContent === script.after;
    const own: ElementChange = { vnaId: now.getAttribute(names.editId) ?? '', styles: [], attributes: [], ...change };
    const place = elements.length;
    const inside = compareInside(was, now);
    if (!inside) {
      elements.length = place;
      // Only words are put in anew: what else stands there may be moving.
      if (isWords(was) && isWords(now)) own.html = now.innerHTML;
      else {
        const children = own.vnaId !== '' && childrenChange(was, now, { compare, recordings });
        if (!children) return false;
        const { hasNewTargets: isNew, ...comeAndGone } = children;
        hasNewTargets ||= isNew;
        Object.assign(own, comeAndGone);
      }
    }
    if (change || !inside) elements.push(own);
    return own.vnaId !== '' || (!change && inside);
  }

  function compareSheets(before: string, after: string): boolean {
    const [old, fresh] = [before, after].map((css) => css.split(/(?<=[{}])/));
    if (old!.length !== fresh!.length) return false;
    return fresh!.every((part, at) => {
      const [was, now] = [old![at]!, part].map((text) => text.replace(/[{}]$/, '').trim()) as [string, string];
      if (was === now) return true;
      selectors.push([was, now]);
      return part.endsWith('{') && was.replaceAll(SHARED, '$1') === now.replaceAll(SHARED, '$1');
    });
  }

  function compareInside(was: HtmlElement, now: HtmlElement): boolean {
    const [old, fresh] = [was.children, now.children];
    return (
      old.length === fresh.length &&
      wordsOf(was) === wordsOf(now) &&
      old.every((child, at) => compare(child, fresh[at]!))
    );
  }
}

function authoredIn(page: HtmlDocument): Authored {
  const authored: Authored = { styles: {}, inside: {} };
  const root = page.querySelector(`[${names.compositionId}]`);
  const variables = [page.documentElement, root].flatMap((holder) => (holder ? readVariables(holder) : []));
  for (const element of elementsIn(page.documentElement)) {
    const id = element.getAttribute(names.editId);
    if (id === null) continue;
    authored.styles[id] = withoutDefaults(element.getAttribute('style') ?? '', element === root ? variables : []);
    if (!element.children.some((child) => child.hasAttribute(names.editId))) authored.inside[id] = element.innerHTML;
  }
  return authored;
}

/** The element as it is written; null for one that the parser has made up, or that holds more than stands between its tags. */
function textIn(html: string, { tagName, sourceCodeLocation }: HtmlElement): string | null {
  return sourceCodeLocation && tagName !== 'html' && tagName !== 'body'
    ? html.slice(sourceCodeLocation.startOffset, sourceCodeLocation.endOffset)
    : null;
}

function isWords(element: HtmlElement): boolean {
  return element.childNodes.every((node) => !isElement(node) || (TEXT_MARKUP.has(node.tagName) && isWords(node)));
}

/** The element's own words, between its children. */
function wordsOf({ childNodes }: HtmlElement): string {
  return childNodes
    .filter(isText)
    .map(({ value }) => value.trim())
    .join('\n');
}

function changeOf(was: HtmlElement, now: HtmlElement): Pick<ElementChange, 'styles' | 'attributes'> | undefined {
  const attributes = differences(attributesOf(was), attributesOf(now));
  // Animations write into the same attribute of the running film, so styles go one by one.
  const styles = differences(stylesOf(was), stylesOf(now));
  return attributes.length || styles.length ? { styles, attributes } : undefined;
}

/** Edit ids that a file has been given stand in the running film already. */
function attributesOf({ attrs }: HtmlElement): Map<string, string> {
  const compared = attrs.filter(({ name }) => name !== 'style' && name !== names.editId);
  return new Map(compared.map(({ name, value }) => [name, value]));
}

function stylesOf(element: HtmlElement): Map<string, string> {
  return new Map(
    splitStyleDeclarations(element.getAttribute('style') ?? '').flatMap((declaration) => {
      const [name = '', ...value] = declaration.split(':');
      return value.length ? [[name.trim(), value.join(':').trim()]] : [];
    }),
  );
}

function differences(was: Map<string, string>, now: Map<string, string>): [string, string | null][] {
  const changed = [...now].filter(([name, value]) => was.get(name) !== value);
  const removed = [...was.keys()].filter((name) => !now.has(name)).map((name): [string, null] => [name, null]);
  return [...changed, ...removed];
}
