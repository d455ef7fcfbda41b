/** Start tags of a page with the places they stand at, found without building a document. Offsets are text indices. */

export interface TagAttribute {
  /** Lower case. */
  name: string;
  /** From the first character of the name to behind the closing quote. */
  start: number;
  end: number;
  kind: 'value' | 'bare';
  /** As written: character references are not decoded. */
  value: string;
  quote: '"' | "'" | '';
  valueStart: number;
  valueEnd: number;
}

export interface HtmlTag {
  /** Lower case. */
  name: string;
  start: number;
  /** Where the closing ">" stands; the end of the text where there is none. */
  bodyEnd: number;
  end: number;
  closed: boolean;
  attributes: TagAttribute[];
  /** Raw-text elements only: where their content ends. */
  rawTextEnd?: number;
}

const RAW_TEXT_ELEMENTS = new Set(
  ['script', 'style', 'textarea', 'title', 'xmp', 'iframe', 'noembed', 'noframes', 'plaintext'], //
);
const isSpace = (character: string | undefined) => character !== undefined && ' \t\n\f\r'.includes(character);

export function scanHtmlTags(html: string): HtmlTag[] {
  const tags: HtmlTag[] = [];
  const opening = /<!--[^]*?(?:--!?>|$)|<([a-z][^\s/>]*)/gi;
  for (let match = opening.exec(html); match; match = opening.exec(html)) {
    if (match[1] === undefined) continue;
    const tag = readTag(html, match.index, match[1]);
    tags.push(tag);
    opening.lastIndex = tag.end;
    if (!RAW_TEXT_ELEMENTS.has(tag.name)) continue;

    tag.rawTextEnd = rawTextEnd(html, tag);
    opening.lastIndex = tag.rawTextEnd;
    if (tag.name === 'plaintext') break;
  }
  return tags;
}

/** Where the last closing tag of that name begins; -1 for none. Not sought in lower case: "İ" grows longer there. */
export function lastClosingTag(html: string, name: string): number {
  return [...html.matchAll(new RegExp(`</${name}[\\s>]`, 'gi'))].at(-1)?.index ?? -1;
}

function rawTextEnd(html: string, tag: HtmlTag): number {
  if (tag.name === 'plaintext') return html.length;
  const closing = new RegExp(`</${tag.name}[\\s/>]`, 'gi');
  closing.lastIndex = tag.end;
  return closing.exec(html)?.index ?? html.length;
}

function readTag(html: string, start: number, name: string): HtmlTag {
  const attributes: TagAttribute[] = [];
  let at = start + 1 + name.length;
  for (;;) {
    while (isSpace(html[at]) || html[at] === '/') at += 1;
    if (at >= html.length || html[at] === '>') break;
    const attribute = readAttribute(html, at);
    attributes.push(attribute);
    at = attribute.end;
  }
  const closed = at < html.length;
  return { name: name.toLowerCase(), start, bodyEnd: at, end: closed ? at + 1 : at, closed, attributes };
}

function readAttribute(html: string, start: number): TagAttribute {
  let nameEnd = start + 1; // an "=" in first place belongs to the name
  while (nameEnd < html.length && !isSpace(html[nameEnd]) && !'/>='.includes(html[nameEnd]!)) nameEnd += 1;
  const name = html.slice(start, nameEnd).toLowerCase();

  let equals = nameEnd;
  while (isSpace(html[equals])) equals += 1;
  if (html[equals] !== '=') {
    return { name, start, end: nameEnd, kind: 'bare', value: '', quote: '', valueStart: nameEnd, valueEnd: nameEnd };
  }
  return { name, start, kind: 'value', ...readAttributeValue(html, equals + 1) };
}

/** Reads the value behind an "="; an unfinished quote runs to the end of the text. */
function readAttributeValue(
  text: string,
  from: number,
): Pick<TagAttribute, 'value' | 'valueStart' | 'valueEnd' | 'quote' | 'end'> {
  let at = from;
  while (isSpace(text[at])) at += 1;
  const quote = text[at];
  if (quote === '"' || quote === "'") {
    const closing = text.indexOf(quote, at + 1);
    const valueEnd = closing === -1 ? text.length : closing;
    const end = Math.min(valueEnd + 1, text.length);
    return { value: text.slice(at + 1, valueEnd), valueStart: at + 1, valueEnd, quote, end };
  }
  let end = at;
  while (end < text.length && !isSpace(text[end]) && text[end] !== '>') end += 1;
  return { value: text.slice(at, end), valueStart: at, valueEnd: end, quote: '', end };
}
