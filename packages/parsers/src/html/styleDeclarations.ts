/**
 * The declarations of a style attribute's text. A semicolon inside quotes, brackets or a character reference does not
 * end one.
 */
export function splitStyleDeclarations(style: string): string[] {
  const declarations: string[] = [];
  let current = '';
  let depth = 0;
  for (let at = 0; at < style.length; at += 1) {
    const character = style[at]!;
    const closing = character === '&' ? referenceEnd(style, at) : quoteEnd(style, at);
    if (closing > at) {
      current += style.slice(at, closing + 1);
      at = closing;
      continue;
    }
    if (character === '(') depth += 1;
    if (character === ')') depth = Math.max(0, depth - 1);
    if (character === ';' && depth === 0) {
      declarations.push(current);
      current = '';
    } else current += character;
  }
  return current === '' ? declarations : [...declarations, current];
}

/** The ";" of a character reference that begins at `at`, or of the second of two quotes; a lone "&" is no reference. */
function referenceEnd(text: string, at: number): number {
  const reference = /&(?:#\d+|#x[\da-f]+|[a-z][\da-z]*);/iy;
  reference.lastIndex = at;
  const [written] = reference.exec(text) ?? [];
  if (written === undefined) return at;
  const isQuote = /^&(?:quot|apos|#34|#39|#x22|#x27);$/i.test(written);
  const closing = isQuote ? text.indexOf(written, reference.lastIndex) : -1;
  return closing === -1 ? reference.lastIndex - 1 : closing + written.length - 1;
}

function quoteEnd(text: string, at: number): number {
  if (text[at] !== '"' && text[at] !== "'") return at;
  const closing = text.indexOf(text[at]!, at + 1);
  return closing === -1 ? text.length - 1 : closing;
}
