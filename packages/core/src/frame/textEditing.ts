import type { Box, Point } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { OFF_STAGE_ATTR, ROOMLESS_ATTR } from '../runtime/contract.ts';
import { unblur } from '../runtime/looks/motionBlur.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { wordsOf } from './captions.ts';
import { seenPart, type Geometry } from './geometry.ts';
import type { Handles } from './handles.ts';
import { readInline, writeInline } from './inlineStyle.ts';
import type { Answers } from './reading.ts';

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
  geometry: Geometry;
}

/** What a toolbar over the words shows. */
const SHOWN_STYLES = [
  'font-weight',
  'font-style',
  'text-decoration-line',
  'color',
  'font-size',
  'font-family',
  'text-align',
];

interface Edited {
  element: HTMLElement;
  before: string;
  outline: ReturnType<typeof readInline>;
  stop: AbortController;
}

/** The person types into the picture itself. One element at a time. */
export function createTextEditing({ page, runtime, handles, geometry }: Parts) {
  let edited: Edited | undefined;

  const selected = (element: HTMLElement): Range | undefined => {
    const selection = page.getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
    return range && element.contains(range.commonAncestorContainer) ? range : undefined;
  };

  const tell = () => {
    if (!edited) return;
    const { element } = edited;
    const range = selected(element);
    runtime.post('text', {
      html: authoredHtml(element),
      caret: range?.collapsed ? caretBox(range, element, geometry) : null,
      selection: range && !range.collapsed ? { rect: geometry.boxOf(range), ...looksOf(range, element) } : null,
    });
  };

  const finish = (keep: boolean) => {
    if (!edited) return null;
    const { element, before, outline, stop } = edited;
    edited = undefined;
    stop.abort();
    element.removeAttribute('contenteditable');
    element.blur();
    page.getSelection()?.removeAllRanges();
    writeInline(element, outline);
    if (!keep) element.innerHTML = before;
    else if (element.innerHTML !== before) {
      dropEmptyEnd(element);
      dropLastSpaces(element);
    }
    return { html: authoredHtml(element) };
  };

  const answers = {
    'text-begin'(handle, at) {
      const whole = handles.element(handle);
      const element = whole && seenPart(whole);
      if (!element) return null;
      finish(true);
      runtime.pause();
      const stop = new AbortController();
      edited = { element, before: element.innerHTML, outline: readInline(element, ['outline']), stop };
      // The page draws its own.
      writeInline(element, [['outline', 'none !important']]);
      element.contentEditable = 'true';
      // Else the page lends the focus once it knows of the beginning.
      if (page.hasFocus()) element.focus({ preventScroll: true });
      const heard = { signal: stop.signal };
      const putBack = holdScroll(element);
      stop.signal.addEventListener('abort', putBack);
      page.addEventListener('scroll', putBack, { ...heard, capture: true });
      // Of a line of captions the word that was pressed is meant.
      const words = whole === element || !at ? [] : wordsOf(element);
      const word = words.find((one) => isOn(geometry.boxOf(one), at!));
      page.getSelection()?.selectAllChildren(word ?? element);
      element.addEventListener('input', tell, heard);
      page.addEventListener('selectionchange', tell, heard);
      // The person was in a panel of the page, and goes on writing.
      page.defaultView?.addEventListener('focus', () => element.focus({ preventScroll: true }), heard);
      stop.signal.addEventListener('abort', shadeChosen(page));
      // A film's text holds lines, not paragraphs, and no looks of other programs. Without Shift the page ends the typing.
      element.addEventListener('keydown', (event) => {
        if (event.key !== 'Enter' || event.isComposing) return;
        event.preventDefault();
        if (event.shiftKey) page.execCommand('insertLineBreak');
      }, heard); // prettier-ignore
      element.addEventListener('paste', (event) => {
        event.preventDefault();
        insertLines(page, event.clipboardData?.getData('text/plain') ?? '');
      }, heard); // prettier-ignore
      tell();
      return true as const;
    },

    'text-ahead'(words) {
      if (!edited) return null;
      const { before, element } = edited;
      // What was typed since comes after it.
      if (element.innerHTML !== before) page.getSelection()?.setPosition(element, 0);
      insertLines(page, words);
      page.getSelection()?.selectAllChildren(element);
      page.getSelection()?.collapseToEnd();
      tell();
      return true as const;
    },

    'text-format'(styles) {
      if (!edited) return null;
      const { element } = edited;
      const range = selected(element);
      if (!range || range.collapsed) return null;
      const run = spanOf(range, element) ?? spanAround(range);
      nameOnce(element);
      for (const [name, value] of Object.entries(styles)) {
        for (const inner of run.querySelectorAll<HTMLElement>('[style]')) inner.style.removeProperty(name);
        run.style.setProperty(name, value);
        outdo(run, name, value);
      }
      if (styles.color) showColour(run, styles.color);
      tidy(element);
      page.getSelection()?.selectAllChildren(run);
      tell();
      return true as const;
    },
    'text-end': finish,
  } satisfies Partial<Answers>;
  return { answers, isEditing: () => edited !== undefined };
}

/** What is inserted as one text begins a paragraph with each line. */
function insertLines(page: Document, text: string) {
  for (const [at, line] of text.split(/\r?\n/).entries()) {
    if (at > 0) page.execCommand('insertLineBreak');
    if (line) page.execCommand('insertText', false, line);
  }
}

/** Words that are chosen keep their own colour, which may be what is being chosen. Answers how it ends. */
function shadeChosen(page: Document): () => void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(
    '[contenteditable]::selection, [contenteditable] ::selection { background: rgb(60 130 255 / 0.4) }',
  );
  page.adoptedStyleSheets = [...page.adoptedStyleSheets, sheet];
  return () => (page.adoptedStyleSheets = page.adoptedStyleSheets.filter((one) => one !== sheet));
}

const isOn = ({ height, width, x, y }: Box, at: Point) =>
  at.x >= x && at.x <= x + width && at.y >= y && at.y <= y + height;

/** Without the marks that the running page has added. */
function authoredHtml(element: HTMLElement): string {
  const copy = element.cloneNode(true) as HTMLElement;
  for (const mark of [OFF_STAGE_ATTR, ROOMLESS_ATTR])
    for (const inner of copy.querySelectorAll(`[${mark}]`)) inner.removeAttribute(mark);
  for (const inner of copy.querySelectorAll<HTMLElement>('[style]')) unblur(inner);
  return copy.innerHTML;
}

/** A line that was begun at the end and has no words: the browser keeps it for the caret alone. */
function dropEmptyEnd(element: HTMLElement) {
  for (let last = element.lastChild; last; last = element.lastChild) {
    const isBreak = last instanceof HTMLBRElement;
    const text = last instanceof Text ? last.data.replace(/\n+$/, '') : null;
    if (!isBreak && text === null) return;
    if (text) {
      (last as Text).data = text;
      return;
    }
    last.remove();
  }
}

/** The browser keeps a space that ends a line for the caret, as one that has width: centred words would stand beside the middle. */
function dropLastSpaces(element: HTMLElement) {
  const ends = [...element.querySelectorAll('br')].map(({ previousSibling }) => previousSibling);
  for (const end of [...ends, element.lastChild])
    if (end instanceof Text) end.data = end.data.replace(/[ \u00A0]+$/, '');
}

/** The browser scrolls to the caret whatever holds it, also what cuts its content off: the film would stand elsewhere. */
function holdScroll(element: HTMLElement): () => void {
  const places: { holder: Element; left: number; top: number }[] = [];
  for (let holder: Element | null = element; holder; holder = holder.parentElement)
    places.push({ holder, left: holder.scrollLeft, top: holder.scrollTop });
  return () => {
    for (const { holder, left, top } of places)
      if (holder.scrollLeft !== left || holder.scrollTop !== top) holder.scrollTo({ left, top, behavior: 'instant' });
  };
}

/** The outermost span that holds just these words: a second look of them is its own, not one more span. */
function spanOf(range: Range, within: HTMLElement): HTMLElement | undefined {
  const words = range.toString();
  let found: HTMLElement | undefined;
  let around: Node | null = range.commonAncestorContainer;
  for (; around && around !== within; around = around.parentNode) {
    if (around instanceof HTMLSpanElement && around.textContent === words) found = around;
  }
  return found;
}

function spanAround(range: Range): HTMLElement {
  const run = document.createElement('span');
  run.append(range.extractContents());
  range.insertNode(run);
  return run;
}

/**
 * What the edge of the chosen words has cut is there twice, each with the name of the whole. The longer part keeps it, and
 * the other one what rules for that name gave it.
 */
function nameOnce(within: HTMLElement) {
  for (const name of ['id', COMPOSITION_ATTRIBUTES.editId]) {
    const lengthOf = ({ textContent }: HTMLElement) => textContent.length;
    const parts = [...within.querySelectorAll<HTMLElement>(`[${name}]`)].toSorted((a, b) => lengthOf(b) - lengthOf(a));
    const named = new Set<string | null>();
    for (const part of parts) {
      const own = part.getAttribute(name);
      if (!named.has(own)) {
        named.add(own);
        continue;
      }
      const looks = getComputedStyle(part);
      const before = SHOWN_STYLES.map((style) => [style, looks.getPropertyValue(style)] as const);
      part.removeAttribute(name);
      for (const [style, value] of before)
        if (looks.getPropertyValue(style) !== value) part.style.setProperty(style, value);
    }
  }
}

/** Parts that look otherwise by what they are, as `<b>`, or by a rule of the page, look like the rest. */
function outdo(run: HTMLElement, name: string, value: string) {
  const wanted = getComputedStyle(run).getPropertyValue(name);
  for (const inner of run.querySelectorAll<HTMLElement>('*')) {
    // A line under all of the words is drawn once, and says "none" in its parts.
    if (![wanted, 'none'].includes(getComputedStyle(inner).getPropertyValue(name)))
      inner.style.setProperty(name, value);
  }
}

/** Words whose letters are painted by other means, as with a gradient, would not show a colour of their own. */
function showColour(run: HTMLElement, colour: string) {
  const fill = '-webkit-text-fill-color';
  run.style.removeProperty(fill);
  const { color, webkitTextFillColor } = getComputedStyle(run);
  if (webkitTextFillColor !== color) run.style.setProperty(fill, colour);
}

/** Spans that hold nothing, or say nothing, go. */
function tidy(element: HTMLElement) {
  for (const span of element.querySelectorAll('span')) {
    if (span.getAttribute('style') === '') span.removeAttribute('style');
    if (span.textContent === '' && !span.querySelector('br')) span.remove();
    else if (span.attributes.length === 0) span.replaceWith(...span.childNodes);
  }
  element.normalize();
}

function looksOf(range: Range, element: HTMLElement) {
  const holder = (node: Node) => (node instanceof Element ? node : node.parentElement) ?? element;
  const first =
    range.startContainer instanceof Element
      ? (range.startContainer.childNodes[range.startOffset] ?? element)
      : range.startContainer;
  const styles = getComputedStyle(holder(first));
  const colours = new Set([styles.color]);
  for (const inner of element.querySelectorAll('*')) {
    if (range.intersectsNode(inner) && inner.textContent) colours.add(getComputedStyle(inner).color);
  }
  return {
    styles: Object.fromEntries(SHOWN_STYLES.map((name) => [name, styles.getPropertyValue(name)])),
    colours: [...colours],
  };
}

/** An empty line has no box of its own; the text's corner stands in for it. */
function caretBox(range: Range, element: HTMLElement, geometry: Geometry) {
  const box = geometry.boxOf(range);
  if (box.height > 0) return { ...box, width: 0 };
  const { x, y } = geometry.boxOf(element);
  const { paddingLeft, paddingTop, lineHeight, fontSize } = getComputedStyle(element);
  const height = Number.parseFloat(lineHeight) || Number.parseFloat(fontSize) * 1.2;
  return { x: x + Number.parseFloat(paddingLeft), y: y + Number.parseFloat(paddingTop), width: 0, height };
}
