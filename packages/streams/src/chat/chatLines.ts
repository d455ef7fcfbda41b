/** What the chat tells of moments. `laughs`: the message is one of those that people write when they laugh. */
export type ChatEvent = { kind: 'msg'; text: string } | { kind: 'raid'; viewers: number } | { kind: 'sub' };

export interface ChatLine {
  command: string;
  tags: ReadonlyMap<string, string>;
  /** What follows the first " :". */
  trailing: string;
  /** The words between the command and that. */
  middle: string[];
}

const subscriptions = new Set([
  ...['sub', 'resub', 'subgift', 'submysterygift', 'anonsubgift', 'anonsubmysterygift'],
  ...['giftpaidupgrade', 'anongiftpaidupgrade', 'primepaidupgrade', 'standardpayforward', 'communitypayforward'],
]);
const escapes: Record<string, string> = { ':': ';', s: ' ', r: '\r', n: '\n', '\\': '\\' };

export function parseLine(line: string): ChatLine {
  const space = line.startsWith('@') ? line.indexOf(' ') : 0;
  const [head = '', ...rest] = line.slice(space).trimStart().split(' :');
  const words = head.split(' ').filter(Boolean);
  if (words[0]?.startsWith(':')) words.shift();
  const [command = '', ...middle] = words;
  return { command, middle, trailing: rest.join(' :'), tags: space > 0 ? readTags(line.slice(1, space)) : new Map() };
}

function readTags(text: string): Map<string, string> {
  return new Map(
    text.split(';').map((tag) => {
      // Only the first `=` divides name from value. Escapes are undone in a single pass, so two
      // backslashes and an `s` become one backslash and an `s`, not a space.
      const [name = '', ...value] = tag.split('=');
      return [name, value.join('=').replaceAll(/\\(.?)/g, (_, one: string) => escapes[one] ?? one)];
    }),
  );
}

export function eventOf({ command, tags, trailing }: ChatLine): ChatEvent | undefined {
  if (command === 'PRIVMSG') return { kind: 'msg', text: trailing };
  if (command !== 'USERNOTICE') return undefined;
  const notice = tags.get('msg-id') ?? '';
  if (subscriptions.has(notice)) return { kind: 'sub' };
  // An empty count becomes NaN and drops the raid, where `Number('')` would report 0 viewers; a
  // literal `0` is kept.
  const viewers = Number(tags.get('msg-param-viewerCount') || Number.NaN);
  return notice === 'raid' && Number.isFinite(viewers) ? { kind: 'raid', viewers } : undefined;
}
