/*
 * Sifts the cuts that a model proposes down to those that can be offered. Each one is checked for
 * its shape, then matched against only those words of its recording that the film still plays, and
 * dropped silently when either fails. What remains has the transcript's times and spelling, not
 * the model's.
 */
import { openFilm, type FilmTexts } from '@vantora/core/words/openFilm.ts';
import { playedIn } from '@vantora/core/words/cutWords.ts';
import type { SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { z } from 'zod';
import { isPause, matchPause, matchWords, type SaidWord } from './matchStretch.ts';

const longestEdit: Seconds = 30;
const longestWhy = 80;

/**
 * A bad optional field is merely left out, while a bad `src`, `from`, `to` or `text` loses the
 * proposal.
 */
const proposal = z.object({
  src: z.string(),
  from: z.number(),
  to: z.number(),
  text: z.string(),
  why: z.string().optional().catch(undefined),
  room: z.number().min(0).optional().catch(undefined),
  take: z.string().optional().catch(undefined),
});

/** What a model proposes, less what the transcripts do not have or the film no longer plays. */
export function checkProposals({
  texts,
  proposals,
  words,
}: {
  texts: FilmTexts;
  proposals: readonly unknown[];
  words: ReadonlyMap<ProjectPath, readonly SaidWord[]>;
}): SuggestedCut[] {
  const { scenes } = openFilm(texts);
  return proposals.flatMap((given): SuggestedCut[] => {
    const { data } = proposal.safeParse(given);
    if (!data || !(data.from < data.to)) return [];
    const { src, take, why = '', room, ...stretch } = data;
    const asked = { src, from: 0, to: Infinity, ...(take !== undefined && { take }) };
    const clips = scenes.flatMap((scene) => playedIn(scene, asked));
    const played = (words.get(src) ?? []).filter(({ start, end }) => {
      // A word that only grazes a clip does not count as played. Half its length is the most
      // asked, so that a very short word inside a clip still counts.
      const margin = Math.min(SNAP_S, (end - start) / 2);
      return clips.some(({ from, playsTo }) => end > from + margin && start < playsTo - margin);
    });
    const found = isPause(stretch)
      ? matchPause(played, { ...stretch, ...(room !== undefined && { room }) })
      : matchWords(played, stretch);
    // `matchPause` can answer with a word such as 'short', and null is an object to `typeof`,
    // hence both checks.
    if (typeof found !== 'object' || !found || found.to - found.from > longestEdit) return [];
    return [{ src, ...found, why: why.trim().slice(0, longestWhy) }];
  });
}
