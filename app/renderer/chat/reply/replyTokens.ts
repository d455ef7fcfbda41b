import { marked, type Token } from 'marked';

/** A reply's blocks. Only the last one changes while an agent writes: the others keep their `raw` text. */
export function replyBlocks(text: string): Token[] {
  return marked.lexer(text).filter(({ type }) => type !== 'space' && type !== 'def');
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: '\u{A0}' };

/** Nothing of a reply is ever read as HTML, so the few entities that agents write are put in here. */
export function withoutEntities(text: string): string {
  return text.includes('&') ? text.replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_, name: string) => entities[name]!) : text;
}

export type TimedText = { text: string } | { seconds: number };

/** Splits off the moments of the film that a text names: "at 0:18.2". */
export function splitTimes(text: string, filmSeconds: number): TimedText[] {
  const parts: TimedText[] = [];
  let from = 0;
  for (const match of text.matchAll(/(?<![\d:.])(\d{1,2}):([0-5]\d)(\.\d{1,2})?(?![\d:]|\s?[ap]\.?m\b)/gi)) {
    const seconds = Number(match[1]) * 60 + Number(match[2]) + Number(match[3] ?? 0);
    // A time of day, or of another film.
    if (seconds > filmSeconds) continue;
    if (match.index > from) parts.push({ text: text.slice(from, match.index) });
    parts.push({ seconds });
    from = match.index + match[0].length;
  }
  if (from < text.length) parts.push({ text: text.slice(from) });
  return parts;
}

/** The project file that a link of an agent means; nothing for addresses, and for files elsewhere. */
export function linkedFile(target: string, project: string): string | undefined {
  if (/^[a-z][\w+.-]*:|^#|^\/\//i.test(target)) return undefined;
  const path = decode(target.replace(/[?#].*$|:\d+$/g, '')).replace(/^\.\//, '');
  const inside = path.startsWith(`${project}/`) ? path.slice(project.length + 1) : path;
  return !inside || inside.startsWith('/') || inside.split('/').includes('..') ? undefined : inside;
}

function decode(path: string) {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
