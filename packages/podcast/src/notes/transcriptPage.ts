/*
 * Serves what an episode says as speaker turns, one page of at most 6000 words at a time. The
 * words that start in the asked range are folded in order into turns, and the start of the first
 * word left over goes back as `nextFrom`, to be passed as `from` for the next page.
 */
import type { EpisodeSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readEpisode, readRows } from '../episode/readEpisode.ts';
import { nameOfSeat } from './findQuote.ts';
import { noEpisode } from './showNotes.ts';

const wordsOnPage = 6000;
/** A longer pause begins a new turn. */
const turnGap: EpisodeSeconds = 2.5;
/** Who goes on at once was only talked over: their sentence stays in one piece. */
const wordGap: EpisodeSeconds = 0.6;

interface Turn {
  start: EpisodeSeconds;
  end: EpisodeSeconds;
  speaker: string;
  text: string;
}

/** What the episode says, a page at a time. */
export async function episodeTranscriptPage(
  project: Folder,
  { from = 0, to = Infinity }: { from?: EpisodeSeconds | undefined; to?: EpisodeSeconds | undefined },
  names: readonly string[],
) {
  const [rows, episode] = await Promise.all([readRows(project), readEpisode(project)]);
  if (!rows) throw new Refusal(noEpisode);
  const asked = rows.words.filter(({ start }) => start >= from && start < to);
  const turns: Turn[] = [];
  for (const { end, seat, start, text } of asked.slice(0, wordsOnPage)) {
    const speaker = nameOfSeat(names, seat);
    // The speaker's latest turn may lie behind somebody else's. If it ended at 10.0, a word at
    // 12.0 joins it while it is still the last turn (2.0 <= 2.5), but opens a new one once another
    // has spoken (2.0 > 0.6).
    const own = turns.findLast((turn) => turn.speaker === speaker);
    if (own && start - own.end <= (own === turns.at(-1) ? turnGap : wordGap)) {
      own.text += ` ${text.trim()}`;
      own.end = Math.max(own.end, end);
    } else turns.push({ start, end, speaker, text: text.trim() });
  }
  return {
    duration: Math.round(rows.duration * 10) / 10,
    edited: episode?.edited ?? false,
    from,
    nextFrom: asked[wordsOnPage]?.start ?? null,
    turns: turns.map((turn) => ({ ...turn, start: Math.round(turn.start), end: Math.round(turn.end) })),
  };
}
