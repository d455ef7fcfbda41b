import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { marked, type Token, type Tokens } from 'marked';
import { typeOf, type ChatFile } from '../../media/fileTypes.ts';

/** Reads a reply that grows: what the agent has finished is read once, and keeps its tokens. */
export function createBlockReader(): (text: string) => Token[] {
  let closed: Token[] = [];
  let closedText = '';
  const isBlock = ({ type }: Token) => type !== 'space' && type !== 'def';
  return (text) => {
    if (!text.startsWith(closedText)) [closed, closedText] = [[], ''];
    const open: Token[] = marked.lexer(text.slice(closedText.length));
    const all = [...closed, ...open].filter(isBlock);
    // The last block may yet turn out to belong to the one before it, as the next item of a list does.
    const done = open.slice(0, Math.max(0, open.indexOf(open.filter(isBlock).at(-2)!)));
    const doneText = closedText + done.map(({ raw }) => raw).join('');
    if (text.startsWith(doneText)) [closed, closedText] = [[...closed, ...done], doneText];
    return all;
  };
}

/** Lines "Next: …" at the end of an answer are offered as buttons. */
export function splitFollowUps(reply: string): { answer: string; followUps: string[] } {
  const lines = reply.trimEnd().split('\n');
  const from = lines.findLastIndex((line) => !/^Next: \S/.test(line)) + 1;
  if (from === 0) return { answer: reply.trimEnd(), followUps: [] };
  const followUps = new Set(lines.slice(from).map((line) => line.slice('Next: '.length).trim()));
  return { answer: lines.slice(0, from).join('\n').trimEnd(), followUps: [...followUps].slice(0, 3) };
}

/** A paragraph of nothing but pictures, clips and pages of the project shows them. One link to a text stays a link. */
export function filesOfBlock(block: Token, project: string): ChatFile[] | undefined {
  const tokens = block.type === 'paragraph' ? (block as Tokens.Paragraph).tokens : [];
  const links = tokens.filter(({ raw }) => raw.trim());
  const files = links.flatMap((token) => {
    const { href, text, type } = token as Tokens.Link | Tokens.Image;
    const path = (type === 'link' || type === 'image') && linkedFile(href, project);
    const isShown = path && path !== FILM_PAGE && (type === 'image' || links.length > 1 || typeOf(path) !== 'file');
    return isShown ? [{ path, label: text && text !== path ? withoutEntities(text) : undefined }] : [];
  });
  return files.length > 0 && files.length === links.length ? files : undefined;
}

/** All that a reply shows as tiles and pages. */
export const filesOfReply = (reply: string, project: string): string[] =>
  marked.lexer(reply).flatMap((block) => filesOfBlock(block, project)?.map(({ path }) => path) ?? []);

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
  for (const match of text.matchAll(/(?<![\d:.])(\d{1,2}):([0-5]\d)(\.\d{1,3})?(?![:.]?\d|\s?[ap]\.?m\b)/gi)) {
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
  const onDisk = target.replace(/^file:\/\/(?:\/(?=[a-z]:))?/i, '');
  if (/^[a-z][\w+.-]+:(?!\d+(?::\d+)?$)|^#|^\/\//i.test(onDisk)) return undefined;
  const slashed = (path: string) => path.replaceAll('\\', '/');
  // Agents like to add a line and a column.
  const path = slashed(decode(onDisk.replace(/[?#].*$|(?::\d+)+$/g, ''))).replace(/^\.\//, '');
  const inside = path.startsWith(`${slashed(project)}/`) ? path.slice(project.length + 1) : path;
  return !inside || /^(?:\/|[a-z]:)/i.test(inside) || inside.split('/').includes('..') ? undefined : inside;
}

function decode(path: string) {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
