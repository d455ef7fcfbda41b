/** Captions say what was heard, or what a person has written in its place. That goes with them through cuts and looks. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { wordSpans } from '@vantora/studio-contracts/words/wordSpans.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { openSource } from '../source/openSource.ts';
import type { FilmTexts } from '../words/openFilm.ts';
import { isSpeech } from './captionLayers.ts';
import { readCaptionData } from './captionPage.ts';
import { recordingClips } from './recordingClips.ts';

type Word = Span & { text: string; seat?: number | undefined };

/** Texts by the millisecond of the recording at which the heard word begins; an empty one is not shown. */
type Retyped = Record<string, string>;

const momentOf = ({ start }: Span) => String(Math.round(start * 1000));
/** Times of captions are rounded to the millisecond. */
const ROUNDED: Seconds = 0.002;

function readRetyped(hosts: readonly HtmlElement[]): Retyped {
  try {
    const read: unknown = JSON.parse(hosts[0]?.getAttribute(CAPTION_ATTRIBUTES.retyped) ?? '{}');
    return Object.fromEntries(Object.entries(read ?? {}).filter(([, text]) => typeof text === 'string'));
  } catch {
    return {};
  }
}

/** With what the captions of these hosts say in their place. */
export function wordsAsWritten<Said extends Word>(words: readonly Said[], hosts: readonly HtmlElement[]) {
  const retyped = readRetyped(hosts);
  return words.map((word): Said & { written?: string } => {
    const written = retyped[momentOf(word)];
    return written === undefined ? word : { ...word, written };
  });
}

interface CaptionLine {
  recording: ProjectPath;
  /** The scene that shows it. */
  scene: ProjectPath;
  /** A second of the film at which it is shown. */
  time: Seconds;
}

/** The film's page with other words in one line of its captions. Null: no line is shown there. */
export function retypeCaption(
  texts: FilmTexts,
  words: readonly Word[],
  { recording, scene, time }: CaptionLine,
  typed: string,
): string | null {
  const source = openSource(texts.html);
  const all = source.page
    .querySelectorAll(`[${CAPTION_ATTRIBUTES.recording}]`)
    .filter((host) => host.getAttribute(CAPTION_ATTRIBUTES.recording) === recording);
  const host = all.find((one) => one.getAttribute(ATTRIBUTE.compositionSrc) === scene);
  const seats = host?.getAttribute(CAPTION_ATTRIBUTES.seats) ?? null;
  const hosts = all.filter((one) => one.getAttribute(CAPTION_ATTRIBUTES.seats) === seats);
  const from = Number(host?.getAttribute(ATTRIBUTE.start));
  const lines = readCaptionData(texts.files[scene] ?? '')?.segments ?? [];
  const at = lines.findLastIndex(({ start, end }) => from + start <= time + ROUNDED && time < from + end);
  if (at === -1) return null;

  const [first, until] = [from + lines[at]!.start - ROUNDED, from + (lines[at + 1]?.start ?? Infinity) - ROUNDED];
  const own = wordSpans(wordsAsWritten(words, hosts), recordingClips(texts, recording)).flatMap(
    ({ start, text, word }) => (start >= first && start < until && isSpeech(text) && isShown(word, seats) ? word : []),
  );
  if (own.length === 0) return null;
  const retyped = readRetyped(hosts);
  for (const [place, text] of shareOut(own, typed).entries()) retyped[momentOf(own[place]!)] = text;
  for (const word of words) if (retyped[momentOf(word)] === word.text.trim()) delete retyped[momentOf(word)];
  // The attribute stands in a tag that is also found by search: no angle bracket may end it.
  const written = JSON.stringify(retyped)
    .replaceAll('<', String.raw`\u003c`)
    .replaceAll('>', String.raw`\u003e`);
  source.setAttribute(hosts[0]!, CAPTION_ATTRIBUTES.retyped, written === '{}' ? null : written);
  return source.text();
}

const isShown = ({ seat }: Word, seats: string | null) => !seats || seats.split(' ').includes(String(seat));

/** Each heard word gets its part of what was typed; those at both ends that stayed the same keep theirs. */
function shareOut(heard: readonly (Word & { written?: string })[], typed: string): string[] {
  const [was, now] = [heard.map(({ text, written = text }) => written.trim()), typed.split(/\s+/).filter(Boolean)];
  let [first, last] = [0, 0];
  while (first < was.length - 1 && first < now.length && was[first] === now[first]) first += 1;
  while (last < was.length - first - 1 && last < now.length - first && was.at(-1 - last) === now.at(-1 - last))
    last += 1;
  const [count, middle] = [was.length - first - last, now.slice(first, now.length - last)];
  const partOf = (at: number) => Math.ceil((at * middle.length) / count);
  return was.map((text, at) =>
    at < first || at >= was.length - last ? text : middle.slice(partOf(at - first), partOf(at - first + 1)).join(' '),
  );
}
