/** The addresses in a style sheet, or in the declarations of an element, read as browsers read them. */
import type { WrittenAddress } from './writtenAddress.ts';

export interface CssImport {
  address: string;
  /** Where the whole rule begins; `end` is behind its semicolon. */
  start: number;
  end: number;
  /** A layer, what must be supported, and for which media, as written. */
  conditions: string;
}

interface Token {
  kind: 'string' | 'url' | 'name' | 'sign';
  start: number;
  end: number;
  /** Without escapes; a sign itself. */
  value: string;
  /** Where the text goes on: behind the bracket of an address without quotes. */
  next: number;
}

/** In these a text in quotes is an address. */
const FILE_FUNCTIONS = new Set(['url', 'src', 'image-set', '-webkit-image-set']);

export const cssAddresses = (css: string): WrittenAddress[] => readCss(css).addresses;

/** Those that stand in no block. */
export const cssImports = (css: string): CssImport[] => readCss(css).imports;

function readCss(css: string): { addresses: WrittenAddress[]; imports: CssImport[] } {
  const addresses: WrittenAddress[] = [];
  const imports: CssImport[] = [];
  /** For each open bracket, the function that it belongs to. */
  const open: string[] = [];
  let rule: { name: string; start: number; address?: string; conditionsFrom?: number } | null = null;
  let blocks = 0;
  let before = '';

  const endRule = (end: number) => {
    if (rule?.address !== undefined) {
      const conditions = css.slice(rule.conditionsFrom ?? end, end).replace(/;$/, '');
      imports.push({ address: rule.address, start: rule.start, end, conditions });
    }
    rule = null;
  };
  for (const token of cssTokens(css)) {
    const { kind, start, end, value } = token;
    const isText = kind === 'string' || kind === 'url';
    const isImport = isText && rule?.name === '@import' && rule.address === undefined;
    if (isImport || kind === 'url' || (kind === 'string' && FILE_FUNCTIONS.has(open.at(-1) ?? ''))) {
      if (rule?.name !== '@namespace') addresses.push({ start, end, address: value, write: writerOf(css, token) });
      if (isImport) rule!.address = value;
    }
    if (kind === 'name' && value.startsWith('@') && blocks === 0 && open.length === 0)
      rule = { name: value.toLowerCase(), start };
    if (value === '(' && kind === 'sign') open.push(before);
    if (value === ')' && kind === 'sign') open.pop();
    if (rule?.address !== undefined && open.length === 0) rule.conditionsFrom ??= token.next;
    if (kind === 'sign' && open.length === 0 && /[;{}]/.test(value)) {
      if (value === ';') endRule(end);
      rule = null;
      if (value !== ';') blocks = Math.max(0, blocks + (value === '{' ? 1 : -1));
    }
    before = kind === 'name' ? value.toLowerCase() : '';
  }
  endRule(css.length);
  return { addresses, imports };
}

/** Nothing in the address can end it, or the element that the sheet stands in. */
function writerOf(css: string, { kind, start }: Token): WrittenAddress['write'] {
  const quote = kind === 'string' ? css[start]! : '';
  const unsafe = quote === '' ? /[\s"'()<>\\]/g : /["'<>\\\n\r\f]/g;
  return (address) =>
    quote + address.replace(unsafe, (sign) => `\\${sign.charCodeAt(0).toString(16).padStart(6, '0')}`) + quote;
}

const BLANKS = /(?:\s|\/\*[^]*?(?:\*\/|$))*/y;
const NAME = /[\w\u0080-\uFFFF-]*/y;
const IN_BARE_URL = /[^\s)\\]*/y;
const IN_QUOTES: Record<string, RegExp> = { '"': /[^"\\\n]*/y, "'": /[^'\\\n]*/y };

/** Never fails: what is not closed runs to the end. */
function* cssTokens(css: string): Generator<Token> {
  let at = 0;
  while ((at = after(BLANKS, css, at)) < css.length) {
    const start = at;
    const sign = css[at]!;
    const quotes = IN_QUOTES[sign];
    if (quotes) {
      const { value, end } = readEscaped(quotes, css, at + 1);
      at = css[end] === sign ? end + 1 : end;
      yield { kind: 'string', start, end: at, value, next: at };
    } else if (/[\w\u0080-\uFFFF@\\-]/.test(sign)) {
      const rest = readEscaped(NAME, css, sign === '@' ? at + 1 : at);
      // A backslash before the end of a line is no name.
      at = Math.max(rest.end, at + 1);
      const value = sign === '@' ? `@${rest.value}` : rest.value;
      const from = value.toLowerCase() === 'url' && css[at] === '(' ? after(/\s*/y, css, at + 1) : css.length;
      if (from < css.length && !IN_QUOTES[css[from]!]) {
        const { value: address, end } = readEscaped(IN_BARE_URL, css, from);
        const closing = css.indexOf(')', end);
        at = closing === -1 ? css.length : closing + 1;
        yield { kind: 'url', start: from, end, value: address, next: at };
      } else yield { kind: 'name', start, end: at, value, next: at };
    } else {
      at += 1;
      yield { kind: 'sign', start, end: at, value: sign, next: at };
    }
  }
}

function after(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  pattern.test(text);
  return Math.max(from, pattern.lastIndex);
}

const ESCAPE = /\\(?:([\da-f]{1,6})(?:\r\n|\s)?|(\r\n|[\n\f\r])|([^]))/iy;

/** Reads on as far as `plain` and escapes go; an escaped end of a line is nothing. */
function readEscaped(plain: RegExp, text: string, from: number): { value: string; end: number } {
  let [value, at] = ['', from];
  for (;;) {
    const end = after(plain, text, at);
    value += text.slice(at, end);
    ESCAPE.lastIndex = end;
    const escape = text[end] === '\\' ? ESCAPE.exec(text) : null;
    if (!escape || (escape[2] !== undefined && plain === NAME)) return { value, end };
    const code = Number.parseInt(escape[1] ?? '', 16);
    value += Number.isNaN(code) ? (escape[3] ?? '') : String.fromCodePoint(code > 0 && code < 0x110000 ? code : 0xfffd);
    at = end + escape[0].length;
  }
}
