import { everyToken, readPillToken, withoutMarks } from './promptReference.ts';
import { referenceWords } from './referenceWords.ts';

/** A request in one line, for titles and notes: every pill by its name, without what only an agent needs to know of it. */
export function mentionText(prompt: string): string {
  const names: string[] = [];
  const worded = prompt.replace(everyToken, (token) => {
    const reference = readPillToken(token);
    if (!reference) return ' ';
    const name = 'title' in reference ? reference.title : 'name' in reference ? reference.name : undefined;
    if (reference.t === 'ability') return `#${name}`;
    if (reference.t !== 'moment' && reference.t !== 'style') return name ? `@${name}` : referenceWords(reference);
    names.push(reference.name);
    return reference.t === 'moment' ? (reference.role ?? 'moment') : reference.name;
  });
  const line = withoutMarks(worded).replaceAll(/\s+/g, ' ').trim();
  return /[\p{L}\p{N}]/u.test(line) ? line : (names[0] ?? '');
}
