/*
 * Answers what was done to the episode around a given moment. It reads the plan and the rows
 * together, then looks for two things separately: a seam between kept spans, where material is
 * missing, and a change of shot, where the camera or zoom differs. Either, both or neither may be
 * found, and the answer holds only what was. Seams are worked out in episode time from the kept
 * spans, and the words beside a seam come from the rows by that same time.
 */
import type { EpisodeSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PlannedCut } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import {
  fillerSettings,
  productionSettings,
  silenceSettingOf,
} from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodePlan, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readPlan, readRows } from '../episode/readEpisode.ts';
import { noEpisode } from './showNotes.ts';

/** A cut this far from the moment that is asked about is the one that is meant. */
const near: EpisodeSeconds = 0.75;
const wordsBeside = 6;

const what: Record<PlannedCut['why'], string> = {
  um: 'an um',
  filler: 'a filler',
  restart: 'a false start',
  pause: 'a pause',
  production: 'talk about the recording itself',
  uncovered: 'a stretch that no camera filmed',
};

/** Why the episode has a cut there: what is missing, the rule that took it out, and what is said on both sides. */
export async function explainCut(project: Folder, time: EpisodeSeconds): Promise<object> {
  const [plan, rows] = await Promise.all([readPlan(project), readRows(project)]);
  if (!plan || !rows) throw new Refusal(noEpisode);
  if (time > rows.duration) throw new Refusal(`The episode ends at ${Math.round(rows.duration)} s.`);
  // A seam and a camera change are independent: a stretch can be gone while the camera stays, and
  // the camera can change where nothing is missing.
  const taken = takenOutAt(plan, time);
  const shots = plan.shots ?? [];
  // The first shot is skipped because no shot comes before it to compare with. Without a match the
  // place is -1, both lookups on the next line give undefined, and no camera change is reported.
  const place = shots.findIndex((shot, at) => at > 0 && Math.abs(shot.start - time) <= near);
  const [before, after] = [shots[place - 1], shots[place]];
  const cut = taken && { ...taken, ...saidBeside(rows, taken.at) };
  const camera =
    before && after && (before.camera !== after.camera || before.zoom !== after.zoom)
      ? { at: after.start, from: before.camera, to: after.camera, why: after.cause, rule: cutStyleOf(plan.style)?.note }
      : undefined;
  if (!cut && !camera) return { time, note: 'The episode plays straight through here: no cut within 0.75 s.' };
  return { time, ...(cut && { cut }), ...(camera && { camera }) };
}

/** The nearest place where something is missing. */
function takenOutAt(plan: EpisodePlan, time: EpisodeSeconds) {
  const { cuts, keep } = plan;
  let at = 0;
  // The running sum turns kept spans into episode time. With keep 0–10, 15–30 and 40–50, the seams
  // are at 10 (missing 10 to 15) and at 25 (missing 30 to 40). The last span is left out because
  // no seam follows it.
  const seams = keep.slice(0, -1).map(({ end, start }, place) => {
    at += end - start;
    return { at, start: end, end: keep[place + 1]!.start };
  });
  const seam = seams
    .filter((one) => Math.abs(one.at - time) <= near)
    .toSorted((one, other) => Math.abs(one.at - time) - Math.abs(other.at - time))[0];
  if (!seam) return undefined;
  // Several cuts can overlap one seam, and each is reported with its own rule. The comparison is
  // strict, so a cut that only touches the edge of the gap does not count.
  const gone = cuts.filter(({ end, start }) => start < seam.end && end > seam.start);
  return {
    at: Math.round(seam.at * 100) / 100,
    seconds: Math.round((seam.end - seam.start) * 100) / 100,
    takenOut: gone.map(({ texts = [], why }) => ({
      what: what[why],
      ...(texts.length > 0 && { words: texts.join(' ') }),
      rule: ruleFor(why, plan),
    })),
  };
}

function ruleFor(why: PlannedCut['why'], { fillers, production, silence }: EpisodePlan): string {
  switch (why) {
    case 'um':
    case 'filler':
    case 'restart':
      return fillerSettings[fillers].note;
    case 'pause':
      return silenceSettingOf(silence)?.note ?? 'Long pauses are shortened.';
    case 'production':
      return productionSettings[production].note;
    case 'uncovered':
      return 'Only what a camera has filmed is in the episode.';
  }
}

function saidBeside({ words }: EpisodeRows, at: EpisodeSeconds) {
  // A word belongs to the side on which its middle lies, so one that runs slightly over the seam
  // is still placed on one side only.
  const next = words.findIndex(({ end, start }) => (start + end) / 2 > at);
  // When no word has its middle after the seam, the split is at the end of the list: the last
  // words come before and the text after is empty.
  const from = next < 0 ? words.length : next;
  const said = (start: number, end: number) =>
    words
      .slice(Math.max(0, start), end)
      .map(({ text }) => text)
      .join(' ');
  return { before: said(from - wordsBeside, from), after: said(from, from + wordsBeside) };
}
