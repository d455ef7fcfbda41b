import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodePlan, EpisodeRow, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { readPlan, readRows } from '../episode/readEpisode.ts';
import { type CutWord, cutWords } from './cutWords.ts';

export interface Cut {
  words: CutWord[];
  duration: Seconds;
  rows: readonly EpisodeRow[];
  shots: readonly EpisodeSpan[];
  /** For the changes of speakers. */
  seats: readonly (number | null | undefined)[];
}

export const noCut = 'There is no cut with words yet: make the episode first, then its graphics.';

/** Nothing while no cut has words that graphics could be tied to. */
export async function readCut(project: Folder): Promise<Cut | undefined> {
  const [episode, plan] = await Promise.all([readRows(project), readPlan(project)]);
  return episode?.words.length ? cutFrom(episode, plan) : undefined;
}

export const cutFrom = (
  { duration, rows, words }: Pick<EpisodeRows, 'duration' | 'rows' | 'words'>,
  plan: Pick<EpisodePlan, 'shots'> | undefined,
): Cut => ({
  ...{ duration, rows, words: cutWords(words), seats: words.map(({ seat }) => seat) },
  shots: plan?.shots ?? shotsOf(rows),
});

/** What one camera shows without a break, for a cut whose plan knows no shots. */
function shotsOf(rows: readonly EpisodeRow[]): EpisodeSpan[] {
  const shots: (EpisodeSpan & { key: string })[] = [];
  for (const row of rows.filter(isPicture).toSorted((a, b) => a.start - b.start)) {
    const key = `${row.src} ${JSON.stringify(row.crop ?? null)}`;
    const last = shots.at(-1);
    const end = row.start + row.duration;
    if (last?.key === key && Math.abs(last.end - row.start) < 0.01) last.end = end;
    else shots.push({ key, start: row.start, end });
  }
  return shots;
}

/** Of the wide version; a blended cut lies over two others. */
const isPicture = ({ join, kind, portrait }: EpisodeRow) => kind === 'video' && !portrait && join === undefined;

export const rowAt = (rows: readonly EpisodeRow[], at: Seconds): EpisodeRow | undefined =>
  rows
    .filter((row) => isPicture(row) && row.start <= at && at < row.start + row.duration)
    .toSorted((one, other) => other.track - one.track)[0];
