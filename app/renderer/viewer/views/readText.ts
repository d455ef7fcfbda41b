/** Bytes of a text that is shown; a longer one is none to be read here. */
const LARGEST = 1024 * 1024;

/** The body of an answer; nothing once it proves longer than what is shown. */
export async function readCapped(answer: Response): Promise<Uint8Array | undefined> {
  if (Number(answer.headers.get('content-length')) > LARGEST) {
    await answer.body?.cancel();
    return undefined;
  }
  const reader = answer.body?.getReader();
  if (!reader) return new Uint8Array(await answer.arrayBuffer());
  const chunks: Uint8Array[] = [];
  let length = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) break;
    length += value.length;
    if (length > LARGEST) {
      await reader.cancel();
      return undefined;
    }
    chunks.push(value);
  }
  const whole = new Uint8Array(length);
  let at = 0;
  for (const chunk of chunks) {
    whole.set(chunk, at);
    at += chunk.length;
  }
  return whole;
}

/** A text file's words; nothing for what is too long, not there or no text. */
export async function readText(address: string, sizeBytes: number, signal: AbortSignal): Promise<string | undefined> {
  if (sizeBytes > LARGEST) return undefined;
  try {
    const answer = await fetch(address, { signal });
    const bytes = answer.ok ? await readCapped(answer) : undefined;
    if (!bytes || bytes.includes(0)) return undefined;
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}

export interface JsonToken {
  kind: 'key' | 'string' | 'literal' | 'plain';
  text: string;
}

/** A line of a JSON text in its colours, whether or not the text is sound. */
export function tokenizeJsonLine(line: string): JsonToken[] {
  const tokens: JsonToken[] = [];
  const add = (kind: JsonToken['kind'], text: string) => text && tokens.push({ kind, text });
  let from = 0;
  for (const match of line.matchAll(
    /("(?:\\.|[^"\\])*")(\s*:)?|\b(?:true|false|null)\b|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g,
  )) {
    const [whole, quoted, colon] = match;
    add('plain', line.slice(from, match.index));
    if (quoted === undefined) add('literal', whole);
    else add(colon === undefined ? 'string' : 'key', quoted);
    add('plain', colon ?? '');
    from = match.index + whole.length;
  }
  add('plain', line.slice(from));
  return tokens;
}
