/*
 * Turns a finished cut plan into what people are told about it: figures, one sentence, and a
 * lookup of the words taken out. The sentence is built from the figures, so both count alike,
 * while the lookup goes back to the ids and texts that the cuts and mutes carry. Nothing here
 * changes the plan.
 */
import type { CutPlan, CutPlanSummary, PlannedCut } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodeRecord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { durationText } from '@vantora/core/words/script/scriptSummary.ts';

/** A shorter one is taken out, and not worth telling. */
const countedPause: Seconds = 0.5;

export function summarizeCutPlan({ cuts, mutes, keep, shots }: CutPlan, duration: Seconds): CutPlanSummary {
  const of = (list: readonly PlannedCut[], why: PlannedCut['why']) => list.filter((cut) => cut.why === why);
  // Ums are counted by word, since one cut can hold several; a cut without a count stands for one.
  // Fillers and false starts are counted by cut.
  const words = (list: readonly PlannedCut[]) => list.reduce((sum, { words = 1 }) => sum + words, 0);
  const lengthOf = (list: readonly { start: Seconds; end: Seconds }[]) =>
    list.reduce((sum, { start, end }) => sum + end - start, 0);
  // Whole seconds: less than half a second rounds to 0, and the field is then left out.
  const production = Math.round(lengthOf(of(cuts, 'production')));
  return {
    ums: words(of(cuts, 'um')),
    mutedUms: words(of(mutes, 'um')),
    mutedFillers: of(mutes, 'filler').length,
    restarts: of(cuts, 'restart').length,
    fillers: of(cuts, 'filler').length,
    pauses: of(cuts, 'pause').filter(({ start, end }) => end - start >= countedPause).length,
    ...(production > 0 && { production }),
    removed: Math.max(0, Math.round((duration - lengthOf(keep)) * 10) / 10),
    ...(shots && { cameraCuts: shots.filter((shot, at) => at > 0 && shot.camera !== shots[at - 1]!.camera).length }),
  };
}

/** "Episode: 3 ums, 2 pauses out, 1 filler muted" */
export function cutPlanSentence(plan: CutPlan, label: string): string {
  // The length matters to the removed time alone, which the sentence doesn't use, so Infinity does
  // no harm.
  const { ums, restarts, fillers, pauses, production, mutedUms, mutedFillers } = summarizeCutPlan(plan, Infinity);
  const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? '' : 's'}`;
  // Ums and pauses are named even at 0, so there is always something before "out"; the other
  // entries turn false and are filtered away.
  const out = [
    count(ums, 'um'),
    restarts > 0 && count(restarts, 'false start'),
    fillers > 0 && count(fillers, 'filler'),
    count(pauses, 'pause'),
    production !== undefined && `${durationText(production)} of setup talk`,
  ];
  const muted = [
    mutedUms > 0 && `${count(mutedUms, 'um')} muted`,
    mutedFillers > 0 && `${count(mutedFillers, 'filler')} muted`,
  ];
  return [`${label}: ${out.filter(Boolean).join(', ')} out`, ...muted.filter(Boolean)].join(', ');
}

/** By file, then by the word's id: what the cut has taken of its words. The Script shows it with them. */
export function removedWordsMap({ cuts, mutes }: CutPlan): EpisodeRecord['removed'] {
  const removed: EpisodeRecord['removed'] = {};
  const note = ({ src, ids = [], texts = [] }: PlannedCut, kind: string) => {
    if (src === undefined) return;
    // Ids and texts belong together by position, so an empty id is skipped here and not removed
    // from the list beforehand.
    for (const [at, id] of ids.entries())
      if (id !== '' && texts[at] !== undefined) (removed[src] ??= {})[id] = { kind, text: texts[at] };
  };
  for (const cut of cuts) if (['um', 'restart', 'filler', 'production'].includes(cut.why)) note(cut, cut.why);
  // Mutes come after the cuts: a word found in both ends up as "muted".
  for (const mute of mutes) note(mute, 'muted');
  return removed;
}
