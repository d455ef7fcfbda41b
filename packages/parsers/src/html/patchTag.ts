/** Rewrites of one start tag, given as its text without the closing ">". Every other character stays as it was. */
import { scanHtmlTags, type TagAttribute } from './scanTags.ts';
import { splitStyleDeclarations } from './styleDeclarations.ts';

export type AttributeChange = { kind: 'remove' } | { kind: 'boolean' } | { kind: 'value'; value: string };

export function setTagAttribute(tagText: string, name: string, change: AttributeChange): string {
  const found = attributesOf(tagText).filter((attribute) => attribute.name === name.toLowerCase());
  if (change.kind === 'remove') {
    return found.reduceRight(
      (text, { start, end }) => text.slice(0, start).trimEnd() + apart(text.slice(end)),
      tagText,
    );
  }
  const first = found[0];
  const quote = first?.quote || '"';
  const written = change.kind === 'boolean' ? name : `${name}=${quote}${escapeAttribute(change.value, quote)}${quote}`;
  if (!first) return addAttribute(tagText, written);
  const rest = tagText.slice(first.end);
  return tagText.slice(0, first.start) + written + (change.kind === 'boolean' ? apart(rest) : rest);
}

/** A closing quote may be all that parts two attributes (`class="a"id="b"`): without it they would run into one name. */
const apart = (rest: string) => (/^[^\s/]/.test(rest) ? ` ${rest}` : rest);

/** Sets one declaration of the tag's inline style, or removes it (null). */
export function setTagStyleProperty(tagText: string, property: string, value: string | null): string {
  const style = attributesOf(tagText).find((attribute) => attribute.name === 'style');
  if (!style) {
    if (value === null || tagText === '') return tagText;
    return addAttribute(tagText, `style="${escapeAttribute(`${property}: ${value}`, '"')}"`);
  }
  const quote = style.quote || '"';
  const declarations = readDeclarations(style.value);
  if (value === null) declarations.delete(property);
  else declarations.set(property, escapeAttribute(value, quote));
  const written = [...declarations].map(([name, text]) => `${name}: ${text}`).join('; ');
  return `${tagText.slice(0, style.start)}style=${quote}${written}${quote}${tagText.slice(style.end)}`;
}

/** Values stay as they are written in the attribute, character references and all. */
function readDeclarations(style: string): Map<string, string> {
  const declarations = new Map<string, string>();
  for (const declaration of splitStyleDeclarations(style)) {
    const colon = declaration.indexOf(':');
    const property = declaration.slice(0, Math.max(colon, 0)).trim();
    if (property !== '') declarations.set(property, declaration.slice(colon + 1).trim());
  }
  return declarations;
}

export function escapeAttribute(value: string, quote: '"' | "'"): string {
  const escaped = value.replaceAll('&', '&amp;');
  return quote === '"' ? escaped.replaceAll('"', '&quot;') : escaped.replaceAll("'", '&#39;');
}

function attributesOf(tagText: string): TagAttribute[] {
  return scanHtmlTags(tagText)[0]?.attributes ?? [];
}

function addAttribute(tagText: string, written: string): string {
  // The slash of an unquoted last value (`src=a/`) is no self-closing slash.
  const last = attributesOf(tagText).at(-1);
  const selfClosing = tagText.endsWith('/') && !(last && last.end === tagText.length);
  return selfClosing ? `${tagText.slice(0, -1).trimEnd()} ${written} /` : `${tagText} ${written}`;
}
