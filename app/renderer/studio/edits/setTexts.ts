/** The words of an element in its file: all of them, or field by field. */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { sanitizeHtmlFragment } from '@vantora/core/source/sanitizeMarkup.ts';
import { isElement, isText, parseHtmlFragment, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { escapeAttribute, setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import type { TextField } from '@vantora/studio-contracts/edits/selection.ts';
import { madeByScript, type Layer } from './layerSteps.ts';

/** All that stands in an element, or one of its fields alone. `inner` is markup. */
export function setWords(html: string, of: Layer, inner: string, field?: TextField): string {
  const source = openSource(html);
  const element = source.find(of);
  if (!element) throw madeByScript(of);
  if (field?.source === 'text-node') {
    const place = Number(field.key.split(':')[1]);
    const fields = element.childNodes.filter((node) =>
      (isText(node) ? node.value : isElement(node) ? node.textContent : '').trim(),
    );
    // Two of them may say the same.
    const node = [fields[place], ...fields].find((one) => one && isText(one) && one.value === field.value);
    if (!node || !isText(node)) throw madeByScript(of);
    source.replaceText(node, inner);
    return source.text();
  }
  const holder = holderOf(element, of, field);
  const words = (text: string) => text.replaceAll(/\s+/g, ' ').trim();
  const named = holder.getAttribute(names.label);
  source.setInner(holder, inner);
  // A clip that was named after its words still is.
  const letters = (text: string) => text.replaceAll(/\s+/g, '');
  const typed = parseHtmlFragment(`<p>${inner.replaceAll(/<br[^>]*>/g, '\n')}</p>`)[0]?.textContent ?? '';
  if (named !== null && typed && letters(named) === letters(holder.textContent))
    source.setAttribute(holder, names.label, words(typed));
  // A variable says it: what was typed is what it says from now on.
  const variable = holder.getAttribute(names.variableText)?.trim();
  if (!variable) return source.text();
  return editComposition(source.text(), (session) => session.setVariableValue(variable, typed));
}

function holderOf(element: HtmlElement, of: Layer, field: TextField | undefined): HtmlElement {
  const holder = field?.source === 'child' ? element.children[field.sourceChildIndex ?? -1] : element;
  if (!holder) throw madeByScript(of);
  return holder;
}

/** Writes what differs between an element's fields as they were and as they are to be. All else keeps its bytes. */
export function setTextFields(html: string, of: Layer, was: readonly TextField[], now: readonly TextField[]): string {
  // From the last to the first, so that the places of those still to come hold. Bare texts go before the parts: two of
  // them become one when the part between them is taken out.
  const isBare = ({ source }: TextField) => source === 'text-node';
  const changed = [...was.filter((old) => !isBare(old)), ...was.filter(isBare)].reduceRight((text, old) => {
    const field = now.find(({ key }) => key === old.key);
    const worded = field?.value === old.value ? text : setWords(text, of, asMarkup(field?.value ?? ''), old);
    if (isBare(old)) return worded;
    const source = openSource(worded);
    const holder = holderOf(source.find(of)!, of, old);
    if (!field && old.source === 'child') source.remove(holder);
    for (const name of field ? Object.keys({ ...old.inlineStyles, ...field.inlineStyles }) : []) {
      const value = field!.inlineStyles[name] ?? null;
      if (value !== (old.inlineStyles[name] ?? null))
        source.editTag(holder, (tag) => setTagStyleProperty(tag, name, value));
    }
    return source.text();
  }, html);

  const added = now.filter((field) => !was.some(({ key }) => key === field.key));
  if (added.length === 0) return changed;
  const source = openSource(changed);
  const element = source.find(of);
  if (!element) throw madeByScript(of);
  source.insertInside(element, sanitizeHtmlFragment(added.map(markupOf).join('')));
  return source.text();
}

const asMarkup = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br />');

function markupOf({ tagName, value, inlineStyles }: TextField): string {
  const style = Object.entries(inlineStyles).map(([name, text]) => `${name}: ${text}`);
  return `<${tagName} style="${escapeAttribute(style.join('; '), '"')}">${asMarkup(value)}</${tagName}>`;
}
