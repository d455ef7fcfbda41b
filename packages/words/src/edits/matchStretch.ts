/** Whether words that an agent or a model names are what a transcript has, and where they are. */
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';

export interface SaidWord extends Span {
  text: string;
}

interface NamedStretch {
  from: Seconds;
  to: Seconds;
  text: string;
}

/** How far named times may lie from a word's. */
const tolerance: Seconds = 0.15;
/** How much of a cut pause stays, where nobody says. */
const usualRoom: Seconds = 0.4;

export const isPause = ({ text }: Pick<NamedStretch, 'text'>): boolean => text.trim().toLowerCase() === 'pause';

const plain = (text: string) => text.split(/\s+/).map(plainWord).filter(Boolean).join(' ');

/** With the transcript's own spelling; null where it has something else there. */
export function matchWords(words: readonly SaidWord[], { from, to, text }: NamedStretch): NamedStretch | null {
  const first = words.findIndex(({ end, start }) => end > from && start < to);
  const last = words.findLastIndex(({ end, start }) => end > from && start < to);
  if (first === -1) return null;
  const inside = words.slice(first, last + 1);
  const [begins, ends] = [inside[0]!.start, inside.at(-1)!.end];
  if (begins < from - tolerance || ends > to + tolerance) return null;
  const [inSilence, intoSilence] = [begins > from + tolerance, to > ends + tolerance];
  if (inSilence && (words[first - 1]?.end ?? -Infinity) > from) return null;
  if (intoSilence && (words[last + 1]?.start ?? Infinity) < to) return null;
  const said = inside.map((word) => word.text).join(' ');
  if (plain(said) !== plain(text)) return null;
  return { from: roundTime(inSilence ? from : begins), to: roundTime(intoSilence ? to : ends), text: said };
}

/** The silence that is meant, less `room`: "short" where nothing is left of it, "spoken" where a word is said in it. */
export function matchPause(
  words: readonly SaidWord[],
  { from, to, room = usualRoom }: Pick<NamedStretch, 'from' | 'to'> & { room?: Seconds },
): NamedStretch | 'short' | 'spoken' | null {
  const inside = words.some(({ start, end }) => start > from + tolerance && end < to - tolerance);
  if (inside) return 'spoken';
  const gaps = words.slice(1).map((next, at) => ({ from: words[at]!.end, to: next.start }));
  const shared = (gap: { from: Seconds; to: Seconds }) => Math.min(gap.to, to) - Math.max(gap.from, from);
  const gap = gaps.reduce<(typeof gaps)[number] | null>((best, one) => {
    return shared(one) > Math.max(0, best ? shared(best) : 0) ? one : best;
  }, null);
  if (!gap || from < gap.from - tolerance || to > gap.to + tolerance) return null;
  const stretch = { from: roundTime(gap.from + room / 2), to: roundTime(gap.to - room / 2), text: 'pause' };
  return stretch.from < stretch.to ? stretch : 'short';
}

/** The silences near a stretch, for whoever has named none. */
export const silencesNear = (words: readonly SaidWord[], { from, to }: Pick<NamedStretch, 'from' | 'to'>) =>
  words
    .slice(1)
    .map((next, at) => ({ from: roundTime(words[at]!.end), to: roundTime(next.start) }))
    .filter((gap) => gap.to - gap.from > 2 * tolerance && gap.to > from - 2 && gap.from < to + 2)
    .slice(0, 3);
