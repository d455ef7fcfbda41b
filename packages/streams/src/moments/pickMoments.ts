import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { binSeconds, type ChatBin, type ChatBins } from './chatBins.ts';
import { alwaysNamed, reasonOf, reasons } from './reasons.data.ts';

export interface Moment extends Span {
  peak: Seconds;
  /** Higher is better. */
  score: number;
  /** Reasons, with " + " between them. */
  why: string;
  ratio?: number;
  db?: number;
  views?: number;
}

/** Half a minute whose pictures were looked at. */
export interface SeenChunk {
  start: Seconds;
  label: string;
  score: number;
  /** How it stands among all of them. */
  value: number;
}

export interface PickInput {
  chat: ChatBins;
  /** How loud each second is, in dB; none where there is no sound. */
  loud?: readonly number[];
  duration: Seconds;
  most?: number;
  seen?: readonly SeenChunk[];
  /** What viewers made clips of, at the moment itself. */
  viewerClips?: readonly { at: Seconds; views: number }[];
}

interface Candidate extends Omit<Moment, 'why'> {
  why: string[];
  /** Sound peaks in here are this moment's. */
  search?: Span;
  bin?: number;
  value?: number;
}

const before: Seconds = 9;
const after: Seconds = 3;
const searchBefore: Seconds = 20;
export const chunkSeconds: Seconds = 30;

/** From here on many write at once, even where nobody had written before. */
const fewestInBurst = 5;
const burstRatio = 2.5;
/** What is usual is asked of the ten minutes around: audiences grow. */
const binsAround = 30;
const silence = -120;
const quiet = -70;
/** So much louder than usual stands out. */
const louderBy = 6;
/** One shout in so many seconds. */
const soundApart: Seconds = 5;
const strongValue = 1.5;

export const overlap = (one: Span, other: Span): boolean => one.start < other.end && other.start < one.end;

export const windowAround = (peak: Seconds, duration: Seconds): Span => ({
  start: Math.max(0, peak - before),
  end: Math.min(duration, peak + after),
});

/** The moments of a recording that are worth a clip, the best first. They stand apart: no second is in two of them. */
export function pickMoments(input: PickInput): Moment[] {
  const { chat, duration, loud = [], most = 10, seen = [], viewerClips = [] } = input;
  const sound = findLoudSeconds(loud);
  const candidates = fromChat(chat, { duration, loud, ...sound });
  for (const peak of sound.peaks) {
    if (candidates.some(({ search }) => search && peak >= search.start && peak < search.end)) continue;
    const db = loud[peak]!;
    // Chat tells more than noise: the quietest burst of it goes before the loudest second.
    const score = Math.min(2, (db - sound.usual) / 10);
    candidates.push({ ...windowAround(peak, duration), peak, score, why: [reasons.sound], db });
  }
  addViewerClips(candidates, viewerClips, duration);
  if (seen.length) addSeen(candidates, seen, duration);

  const kept: Candidate[] = [];
  const worth = ({ score, value = 0 }: Candidate) => rankOf(score, value);
  for (const next of candidates.toSorted((one, other) => worth(other) - worth(one) || one.peak - other.peak)) {
    if (kept.length >= most) break;
    const isSame = ({ bin }: Candidate) =>
      bin !== undefined && next.bin !== undefined && isOneBurst(chat, bin, next.bin);
    if (!kept.some((other) => overlap(other, next) || isSame(other))) kept.push(next);
  }
  return kept.map(({ bin: _bin, search: _search, value: _value, why, ...moment }) => ({
    ...moment,
    why: why.join(' + '),
  }));
}

/** What is told of a moment, and what its pictures show. */
export const rankOf = (score: number, value: number): number => score + 2 * value;

function findLoudSeconds(loud: readonly number[]) {
  const usual = middle(loud.filter((db) => db > quiet)) ?? silence;
  const peaks = [...loud.entries()].flatMap(([second, db]) => {
    const near = loud.slice(Math.max(0, second - soundApart), second + soundApart + 1);
    const isLoudest = near.every((other) => other <= db) && near.indexOf(db) === Math.min(second, soundApart);
    return db >= usual + louderBy && db > quiet && isLoudest ? [second] : [];
  });
  return { usual, peaks: new Set(peaks) };
}

function fromChat(
  chat: ChatBins,
  { duration, loud, peaks }: { duration: Seconds; loud: readonly number[]; peaks: ReadonlySet<number> },
): Candidate[] {
  const last = Math.floor(duration / binSeconds);
  return chat.flatMap((bin, at) => {
    if (!bin || at > last) return [];
    const ratio = bin.count / usualAround(chat, at, last);
    if (!isBurst(bin, ratio) && !bin.raid) return [];
    const start = at * binSeconds;
    const search = { start: Math.max(0, start - searchBefore), end: start + binSeconds };
    const peak = loudest(loud, search) ?? Math.min(start, duration);
    const isSoundPeak = peaks.has(peak);
    const why = [
      ...(bin.raid ? [reasons.raid] : []),
      ...(bin.laughs * 3 >= bin.count ? [reasons.laughs] : isBurst(bin, ratio) ? [reasons.burst] : []),
      ...(isSoundPeak ? [reasons.sound] : []),
    ];
    const score = ratio + (bin.raid ? 3 : 0) + (isSoundPeak ? 1 : 0);
    const moment = { ...windowAround(peak, duration), peak, score, why, search, bin: at, ratio };
    return [isSoundPeak ? { ...moment, db: loud[peak]! } : moment];
  });
}

const isBurst = ({ count }: ChatBin, ratio: number) => count >= fewestInBurst && ratio >= burstRatio;

function usualAround(chat: ChatBins, at: number, last: number): number {
  const counts: number[] = [];
  for (let bin = Math.max(0, at - binsAround); bin <= Math.min(last, at + binsAround); bin++)
    counts.push(chat[bin]?.count ?? 0);
  return Math.max(1, middle(counts) ?? 1);
}

/** People go on writing about it for a while: all that time is one moment. */
function isOneBurst(chat: ChatBins, one: number, other: number): boolean {
  const [first, last] = [Math.min(one, other), Math.max(one, other)];
  if (last - first > 3) return false;
  const least = Math.min(chat[first]!.count, chat[last]!.count) / 2;
  for (let bin = first; bin <= last; bin++) if ((chat[bin]?.count ?? 0) < least) return false;
  return true;
}

function loudest(loud: readonly number[], { end, start }: Span): number | undefined {
  let found: number | undefined;
  for (let second = start; second < Math.min(end, loud.length); second++)
    if (loud[second]! > silence && (found === undefined || loud[second]! > loud[found]!)) found = second;
  return found;
}

function addViewerClips(
  candidates: Candidate[],
  clips: NonNullable<PickInput['viewerClips']>,
  duration: Seconds,
): void {
  for (const { at, views } of clips) {
    const peak = Math.floor(at);
    if (peak < 0 || peak >= duration) continue;
    const span = windowAround(peak, duration);
    const near = candidates
      .filter((one) => overlap(one, span))
      .toSorted((one, other) => Math.abs(one.peak - peak) - Math.abs(other.peak - peak))[0];
    if (near) near.views = Math.max(near.views ?? 0, views);
    else candidates.push({ ...span, peak, score: 0, why: [], views });
  }
  for (const candidate of candidates) {
    if (candidate.views === undefined) continue;
    candidate.why.push(reasons.viewers);
    candidate.score += 1 + Math.log10(1 + candidate.views);
  }
}

function addSeen(candidates: Candidate[], seen: readonly SeenChunk[], duration: Seconds): void {
  for (const candidate of candidates) {
    const chunk = chunkAt(seen, candidate.peak);
    candidate.value = chunk?.value ?? 0;
    if (chunk && (chunk.value >= strongValue || alwaysNamed.has(chunk.label)))
      candidate.why.push(reasonOf(chunk.label));
  }
  for (const { label, start, value } of seen) {
    const peak = Math.min(start + chunkSeconds / 2, duration);
    const span = windowAround(peak, duration);
    if (value < strongValue || candidates.some((one) => overlap(one, span))) continue;
    candidates.push({ ...span, peak, score: 1 + Math.round(2 * value), why: [reasonOf(label)], value });
  }
}

export const chunkAt = (seen: readonly SeenChunk[], at: Seconds): SeenChunk | undefined =>
  seen.find(({ start }) => at >= start && at < start + chunkSeconds);

/** The lower one of two in the middle: half of what is usual may be a burst itself. */
function middle(values: readonly number[]): number | undefined {
  return values.toSorted((one, other) => one - other)[Math.ceil(values.length / 2) - 1];
}
