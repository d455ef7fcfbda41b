/**
 * Turns a value into indented plain text: a filled object or array puts its entries on deeper
 * lines below its key or dash, and anything else stays on the line of its mark.
 */
const isNested = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.keys(value).length > 0;

/** What a tool was given, in lines that a model reads more easily than JSON. */
export function writeOutline(value: unknown, depth = 0): string {
  const indent = '  '.repeat(depth);
  if (!isNested(value)) return indent + plainText(value);
  const entries: [mark: string, value: unknown][] = Array.isArray(value)
    ? value.map((item) => ['-', item])
    : Object.entries(value).map(([key, item]) => [`${key}:`, item]);
  return entries
    .map(([mark, item]) =>
      isNested(item) ? `${indent}${mark}\n${writeOutline(item, depth + 1)}` : `${indent}${mark} ${plainText(item)}`,
    )
    .join('\n');
}

/**
 * Undefined has no JSON and becomes empty text; an empty array is not nested, so it prints here as
 * [].
 */
const plainText = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));
