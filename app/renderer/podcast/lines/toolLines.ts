/*
 * Words the results and settings of the podcast tools: sync, shared sound, blending, noise and
 * cuts. The functions are pure and independent of each other, taking plain data and giving back a
 * sentence or a list of `NumberChip`. Parts that have nothing to tell are left out and not shown
 * as zero. Callers can therefore join or filter what they get without checking the counts again.
 */
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import { fillerSettings, silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { CutPlanSummary, EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seating } from '@vantora/studio-contracts/podcast/episode.ts';
import type { BlendState, PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';
import { shortDuration } from '../../exports/timeLeft.ts';
import { systemWords } from '../../frame/platform.ts';

/** A number and what it counts. `good`: it tells that something has become better. */
export interface NumberChip {
  /**
   * Already formatted, so it may be a count, a duration or words such as "under a second".
   */
  n: string;
  word: string;
  good?: true;
}

/**
 * Going back through `Number` drops trailing zeros: 25 stays "25" and not "25.00", while 29.97003
 * becomes 29.97.
 */
const rounded = (value: number, digits: number) => Number(value.toFixed(digits));

/** How one camera lies on the recorder's clock. */
export function syncLine({ fps, ppm = 0, seconds, syncMs }: NonNullable<PodcastProgress['about']>): string {
  // An hour has 3,600,000 ms, so one part per million is 3.6 ms an hour. The sign is dropped, as
  // the line doesn't say whether the clock is fast or slow.
  const drift = Math.abs(ppm) * 3.6;
  // A drift under 1 ppm is not mentioned. The sync never reads below 0.1 ms, so 0.04, which rounds
  // to 0, doesn't look like a perfect match.
  return [
    `${shortDuration(Math.round(seconds))} at ${rounded(fps, 2)} fps`,
    syncMs === undefined ? '' : `lined up to ${Math.max(0.1, rounded(syncMs, 1))} ms`,
    Math.abs(ppm) < 1 ? '' : `its clock drifts ${rounded(drift, drift < 10 ? 1 : 0)} ms an hour`,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** What it means for the speakers that all cameras have the same sound. `quiet`: the person is being asked already. */
export function oneMixNote(seating: Seating | undefined, quiet = false): string {
  if (seating?.by !== 'one-mix' || quiet) return '';
  // Comes before the check for an answer: where voices could not be linked, the warning stays even
  // if the seats were answered.
  if (!seating.linked)
    return "Every camera has the same sound, so it can't tell who is talking, and the voices couldn't be matched across the recording. Close-ups and captions may switch people partway through.";
  if (seating.answered) return '';
  // Asking makes sense only with two voices or more. A missing `kept` counts as kept; only an
  // explicit `false` leaves the question out.
  const ask =
    seating.voices >= 2 && seating.kept !== false ? ' Say whose voice is whose in Who is on each camera.' : '';
  return `Every camera has the same sound, so the voices are taken in the order they first speak.${ask}`;
}

const joinsLabel = 'Blending the cuts';

/** What became of the cuts within one camera's picture. */
export function blendLine(blend: BlendState): string {
  // Progress may still be missing here, and the counts are told only at the `joins` step, the one
  // they are worded for.
  if (blend.state === 'blending') {
    const { done = 0, step, total = 0 } = blend.progress ?? {};
    if (step === 'models') return 'Getting the blend model.';
    return step === 'joins' ? `${joinsLabel}, ${done} of ${total}.` : `${joinsLabel}.`;
  }
  const { blended, hardMoved = 0, hardSame, joinNote = '' } = blend;
  // `hardMoved` words the tail but is not added to the total. With 3 blended, 1 hard and 1 moved
  // the line reads "3 of 4 joins". A total of 0 leaves out the whole sentence, tail included, and
  // only `joinNote` can remain.
  const total = blended + hardSame;
  const stay = hardMoved === 1 ? 'stays' : 'stay';
  const tail = hardMoved > 0 ? `; ${hardMoved} ${stay} hard where the subject moves` : '';
  const told = total > 0 ? `Blended ${blended} of ${countOf(total, 'join')} in one framing${tail}.` : '';
  return [told, joinNote].filter(Boolean).join(' ');
}

/** What cleaning the sound costs. `pace`: seconds of work for a second of sound, where this computer has done it before. */
export function noiseHint(
  choice: EpisodeSettings['noise'],
  length: Seconds | undefined,
  pace: number | undefined,
  computer = systemWords.computer,
): string {
  if (choice === 'keep') return 'The room is heard as it was.';
  const kept = 'The recording itself stays as it is.';
  // An unknown or zero length or pace gives no estimate, so the general wording below is used.
  if (length && pace) {
    // 1800 s of sound at a pace of 2 is 3600 s of work, told as 60 min. Short work is lifted to 1
    // so that it never reads "0 min".
    const minutes = Math.max(1, Math.round((length * pace) / 60));
    return `Cleans up room noise. About ${minutes} min for this episode, in the background; you can keep editing. ${kept}`;
  }
  return `Cleans up room noise in the background; you can keep editing. It takes a while: about as long as the episode, or longer on a busy ${computer}. ${kept}`;
}

/** What a cut has taken out. */
export function cutSummaryChips(summary: CutPlanSummary): NumberChip[] {
  const { fillers, mutedFillers, mutedUms, pauses, production = 0, removed, restarts, ums } = summary;
  // Gives a list so that a zero count spreads to nothing.
  const counted = (count: number, one: string, many: string): NumberChip[] =>
    count === 0 ? [] : [{ n: String(count), word: count === 1 ? one : many }];
  // Restarts and fillers share a chip, as do both kinds of muted sounds: 1 restart and 2 fillers
  // read "3 false starts and fillers". `madeSummary` filters on the words "muted" and "removed",
  // so they must stay in step with it.
  return [
    ...counted(ums, 'um', 'ums'),
    ...counted(restarts + fillers, 'false start or filler', 'false starts and fillers'),
    ...counted(mutedUms + mutedFillers, 'muted', 'muted'),
    ...counted(pauses, 'pause', 'pauses'),
    ...(production > 0 ? [{ n: shortDuration(production), word: 'of setup and direction' }] : []),
    ...(removed > 0 ? [{ n: removed < 1 ? 'under a second' : shortDuration(removed), word: 'removed' }] : []),
  ];
}

/** This version beside another one. */
export function versionCompareChips(
  other: { seconds?: Seconds | null | undefined; pauses?: number | undefined },
  now: { seconds?: Seconds | null | undefined; summary?: Pick<CutPlanSummary, 'pauses'> | undefined },
): NumberChip[] {
  const chips: NumberChip[] = [];
  // A missing, null or zero length on either side leaves the comparison of lengths out.
  if (other.seconds && now.seconds) {
    // Rounded before the test for zero, so versions less than half a second apart count as equally
    // long. From 100 s to 60 s gives 40, a positive number, hence "shorter" and `good`.
    const shorter = Math.round(other.seconds - now.seconds);
    const n = shortDuration(Math.abs(shorter));
    if (shorter !== 0) chips.push(shorter > 0 ? { n, word: 'shorter', good: true } : { n, word: 'longer' });
  }
  if (other.pauses !== undefined && now.summary) {
    // Positive when this version trims more. From 3 pauses to 2 gives -1, told as "1" and "fewer
    // pause trimmed". More or fewer is not judged, so no `good` is set.
    const more = now.summary.pauses - other.pauses;
    const pauses = Math.abs(more) === 1 ? 'pause' : 'pauses';
    if (more !== 0) chips.push({ n: String(Math.abs(more)), word: `${more > 0 ? 'more' : 'fewer'} ${pauses} trimmed` });
  }
  return chips;
}

type Compared = Pick<EpisodeSettings, 'style' | 'silence' | 'fillers'>;

/** What is different in the new cut; nothing when all is as it was. */
export function restyleNote(before: Compared, after: Compared): string | null {
  const changed = (from: string, to: string, what = '') => `Restyled from ${from} to ${to}${what}.`;
  const style = (name: string) => cutStyleOf(name)?.label ?? name;
  // A name that isn't among the settings is shown as it is. Fillers are looked up directly
  // instead, so each of their values needs an entry in `fillerSettings`.
  const silence = (name: string) => (silenceSettingOf(name)?.label ?? name).toLowerCase();
  const fillers = (name: Compared['fillers']) => fillerSettings[name].label.toLowerCase();
  // Only the first difference is told, in the order style, silence, fillers. When style and
  // silence both change, the note speaks of the style alone.
  if (before.style !== after.style) return changed(style(before.style), style(after.style));
  if (before.silence !== after.silence) return changed(silence(before.silence), silence(after.silence), ' pauses');
  if (before.fillers !== after.fillers) return changed(fillers(before.fillers), fillers(after.fillers), ' ums');
  return null;
}
