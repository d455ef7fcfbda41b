/** What a project's page may do: run its own code and show pictures and sound, but send nothing and open nothing. */
export function pagePolicy(origin?: string): string {
  const own = origin ? ` ${origin}` : '';
  return [
    "default-src 'none'",
    `script-src 'unsafe-inline'${own} https:`,
    `style-src 'unsafe-inline'${own} https:`,
    `img-src${own} data: blob: https:`,
    `media-src${own} data: blob: https:`,
    `font-src${own} data: https:`,
    'connect-src https: wss:',
    "form-action 'none'",
    "frame-src 'none'",
    "base-uri 'none'",
    'sandbox allow-scripts allow-forms',
  ].join('; ');
}

const doctypeWithin = 1024;

/**
 * Where scripts go into a page's bytes so that they run first and the page keeps its mode: after the doctype, or at the
 * start when there is none. Comments and declarations may stand before the doctype.
 */
export function bootstrapOffset(bytes: Uint8Array): number {
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('latin1');
  const floor = text.startsWith('\xef\xbb\xbf') ? 3 : 0;
  let at = floor;
  for (;;) {
    while (' \t\n\f\r'.includes(text.charAt(at) || 'x')) at++;
    const end = text.startsWith('<!--', at)
      ? '-->'
      : /^<(?:\?|!(?!doctype))/i.test(text.slice(at, at + 9))
        ? '>'
        : undefined;
    if (end === undefined) break;
    const found = text.indexOf(end, at + (end === '>' ? 2 : 4));
    if (found < 0) return floor;
    at = found + end.length;
  }
  if (!/^<!doctype/i.test(text.slice(at, at + 9))) return floor;
  const close = text.slice(at, at + doctypeWithin).indexOf('>');
  return close < 0 ? floor : at + close + 1;
}
