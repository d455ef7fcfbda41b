/** Texts from films, websites and file names, made safe to print: a terminal takes control characters for orders. */

const CONTROL = /(?![\n\t])[\p{Cc}\p{Bidi_Control}]/gu;

/** Keeps its lines and tabs. */
export function terminalLines(text: string): string {
  return text.replaceAll('\r\n', '\n').replace(CONTROL, '\uFFFD');
}

/** On one line, so that it cannot pass for another line of a report. */
export function terminalText(text: string): string {
  return terminalLines(text).replaceAll(/[\n\t]+/g, ' ');
}

/** Every text in lists and plain records, each on one line. */
export function terminalTextDeep<Value>(value: Value): Value {
  if (typeof value === 'string') return terminalText(value) as Value;
  if (Array.isArray(value)) return value.map(terminalTextDeep) as Value;
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, terminalTextDeep(part)])) as Value;
}
