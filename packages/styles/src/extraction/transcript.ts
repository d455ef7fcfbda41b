import { hideTokens } from '@vantora/diagnostics/hideTokens.ts';
import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { cleanAnswer } from '@vantora/runs/cleanWords.ts';
import { createHash } from 'node:crypto';
import { imageTypes } from './modelBlocks.ts';
import { writeOutline } from './writeOutline.ts';

interface ChatImage {
  /** Its name says its id: "12_9f3a1c20.png". */
  path: string;
  bytes: Buffer;
}

/** A part of the chats that a model reads in one go. */
export interface Segment {
  /** Each begins with its number. */
  lines: { at: number; text: string }[];
  images: ChatImage[];
}

/** In characters: enough for a model to keep an eye on all of it. */
const longestSegment = 120_000;
const mostImages = 12;
const largestImage = 3 * 2 ** 20;
/** What was said and written tells of the look; what tools have printed hardly does. */
const longest = { person: 8000, agent: 4000, call: 6000, result: 400 };
/** Of one line, which may be a whole file. */
const longestLine = 1500;

/** All chats as one transcript; the numbers of its lines rise through all segments. */
export function writeTranscript(chats: readonly (readonly Fields[])[]): Segment[] {
  const segments: Segment[] = [];
  let at = 0;
  let size = Infinity;

  function add(texts: readonly string[], images: readonly ImageBlock[] = []) {
    const length = texts.reduce((sum, text) => sum + text.length, 0);
    const before = segments.at(-1);
    if (!before || size + length > longestSegment || before.images.length + images.length > mostImages) {
      segments.push({ lines: [], images: [] });
      size = 0;
    }
    const segment = segments.at(-1)!;
    for (const text of texts) segment.lines.push({ at: ++at, text });
    for (const { bytes, id, extension } of images) {
      segment.lines.push({ at: ++at, text: `[image ${id}]` });
      segment.images.push({ path: `img/${at}_${id}.${extension}`, bytes });
    }
    size += length;
  }

  const seen = new Set<string>();
  for (const records of chats) {
    add(['=== chat ===']);
    for (const record of records)
      for (const { text, images } of piecesOf(record)) {
        const fresh = images.filter(({ id }) => !seen.has(id)).slice(0, mostImages);
        for (const { id } of fresh) seen.add(id);
        if (text || fresh.length) add(text ? linesOf(text) : [], fresh);
      }
  }
  return segments;
}

export const segmentText = ({ lines }: Segment): string => lines.map(({ at, text }) => `${at}| ${text}`).join('\n');

interface Piece {
  text: string;
  images: ImageBlock[];
}

/** What a record tells of the film: words, what was done, and pictures. */
function piecesOf({ type, isMeta, isSidechain, isCompactSummary, message }: Fields): Piece[] {
  if (isMeta || isSidechain || isCompactSummary || (type !== 'user' && type !== 'assistant')) return [];
  const content = fieldsOf(message)?.content;
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content);
  const who = type === 'user' ? 'person' : 'agent';
  return parts.map((part): Piece => {
    switch (part.type) {
      case 'text':
        return { text: said(who, cleanAnswer(textOf(part.text)), longest[who]), images: [] };
      case 'tool_use':
        return { text: said(`call ${textOf(part.name)}`, writeOutline(part.input), longest.call), images: [] };
      case 'tool_result': {
        const inner = listOf(part.content);
        const words = textOf(part.content) || inner.map(({ text }) => textOf(text)).join('\n');
        return { text: said('result', words, longest.result), images: inner.flatMap(imageOf) };
      }
      default:
        return { text: '', images: imageOf(part) };
    }
  });
}

function said(who: string, words: string, most: number): string {
  const text = hideTokens(words.slice(0, 2 * most)).trim();
  return text && `${who}: ${text.length > most ? `${text.slice(0, most)}…` : text}`;
}

const linesOf = (text: string) =>
  text
    .split(/\r?\n/)
    .filter((line) => line.trim())
    .map((line) => (line.length > longestLine ? `${line.slice(0, longestLine)}…` : line));

interface ImageBlock {
  id: string;
  extension: string;
  bytes: Buffer;
}

function imageOf({ type, source }: Fields): ImageBlock[] {
  const { media_type: mediaType, data } = fieldsOf(source) ?? {};
  const extension = Object.keys(imageTypes).find((one) => imageTypes[one] === mediaType);
  if (type !== 'image' || !extension || !textOf(data)) return [];
  const bytes = Buffer.from(textOf(data), 'base64');
  const id = createHash('sha256').update(bytes).digest('hex').slice(0, 8);
  return bytes.length <= largestImage ? [{ id, extension, bytes }] : [];
}
