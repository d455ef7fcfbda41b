/*
 * Builds the sentences that stand under a finished episode and those that tell what a grading did.
 * `madeSummary` gathers parts from the stored status and from the result of the last action, drops
 * the empty ones and joins the rest with spaces. The helpers therefore answer with a full sentence
 * or with an empty string. `gradeResultLine` stands apart and works from a grading's counts alone.
 */
import type { EpisodeMade } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { Graded } from '@vantora/studio-contracts/podcast/grade.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';
import type { CutResult, DoneStatus } from '../podcastStore.ts';
import { blendLine, cutSummaryChips, oneMixNote } from './toolLines.ts';

/**
 * Other results can be `ok` too, such as an undone step. `entryId` marks the one that made an
 * episode, and the narrowing is what lets `warning` be read.
 */
const isMade = (result: CutResult | null): result is Extract<EpisodeMade, { ok: true }> =>
  result?.ok === true && 'entryId' in result;

/** Other people sit on the voices now than when the episode was cut. */
function voicesChanged({ episode, voices }: Pick<DoneStatus, 'episode' | 'voices'>): boolean {
  const { seating } = episode ?? {};
  // There is something to compare only if the episode was cut from one mix with linked voices and
  // seats are known now.
  if (seating?.by !== 'one-mix' || !seating.linked || !voices?.seats) return false;
  // Seats that nobody had answered at the time of the cut count as changed as soon as there are
  // any. The comparison by JSON depends on order, so the same seats in another order are a change
  // as well.
  return !seating.answered || JSON.stringify(seating.seats) !== JSON.stringify(voices.seats);
}

/** Below the cameras of a finished episode: what it was made from, what is out, and what the person should know. */
export function madeSummary(status: DoneStatus, result: CutResult | null): string {
  const { blend, episode, noise, reference, rows, workflow } = status;
  const isFootage = workflow === 'edit-footage';
  // Chips are told apart by their exact word, here and in `listed`. Rewording "removed" or "muted"
  // in `cutSummaryChips` would put them among the things that are "out".
  const chips = episode ? cutSummaryChips(episode.summary).filter(({ word }) => word !== 'removed') : [];
  const listed = (isMuted: boolean) =>
    chips
      .filter(({ word }) => (word === 'muted') === isMuted)
      .map(({ n, word }) => `${n} ${word}`)
      .join(', ');
  // Muted sounds get a sentence of their own: 2 ums cut and 1 muted give "2 ums out. 1 muted."
  const [out, muted] = [listed(false), listed(true)];
  // The reference is matched by camera name plus a slash, so "AB/…" is not taken for camera A. If
  // no camera fits, the recorder is named.
  const recordings = isFootage
    ? '1 recording.'
    : `${countOf(rows.length, 'recording')}, synced by sound to ${clockOf(reference, rows)}.`;
  const seatingNote = isFootage
    ? ''
    : voicesChanged(status)
      ? 'Whose voice is whose changed since this episode was cut. Remake it to use it.'
      : oneMixNote(episode?.seating);
  return [
    recordings,
    out && `${out} out.`,
    muted && `${muted}.`,
    isMade(result) ? result.warning : '',
    seatingNote,
    unsureNote(status),
    blend && blendLine(blend),
    noise && noiseNote(noise),
    result?.ok ? result.note : '',
    result?.ok && 'undone' in result
      ? `The last step was undone; the ${isFootage ? 'cut' : 'episode'} is as it was.`
      : '',
  ]
    .filter(Boolean)
    .join(' ');
}

/** Whose clock the others follow: a camera's, where there was no recorder. */
const clockOf = (reference: string | undefined, rows: DoneStatus['rows']) =>
  rows.find(({ camera }) => reference?.startsWith(`${camera}/`))?.camera ?? 'the recorder';

function unsureNote({ episode }: DoneStatus): string {
  const { seating } = episode ?? {};
  // Doubtful places count only for linked voices from one mix; in other cases the number is 0 and
  // nothing is said.
  const unsure = seating?.by === 'one-mix' && seating.linked ? (seating.unsure?.length ?? 0) : 0;
  if (unsure === 0) return '';
  return `Who talks is not sure in ${countOf(unsure, 'place')}; look there at the captions.`;
}

function noiseNote(noise: NonNullable<DoneStatus['noise']>): string {
  switch (noise.state) {
    case 'cleaning': {
      const { done = 0, total = 0 } = noise.progress ?? {};
      // Until a total is known there is no count, which avoids "0 of 0".
      return total > 0 ? `Cleaning the sound, ${done} of ${total}.` : 'Cleaning the sound.';
    }
    case 'done':
      return 'The room’s noise is out.';
    case 'failed':
      return noise.note;
    case 'stopped':
      return 'Cleaning the sound was stopped; the room is heard as it was.';
  }
}

/** What a grading has done, in a sentence. `lookLabel`: of the look that the person has picked. */
export function gradeResultLine({ asShot, byCamera, cameras }: Graded, lookLabel?: string): string {
  const ask = 'Ask in the chat to change';
  if (cameras === 0) return 'There was nothing to grade.';
  // The look's name suffices only when no camera stayed as shot; otherwise the lines below have to
  // tell which part was left.
  if (lookLabel !== undefined && asShot === 0) return `Graded: ${lookLabel}.`;
  const them = (count: number) => `Pick a look to grade ${count === 1 ? 'it' : 'them'} anyway.`;
  // Where results per camera exist they decide the wording, and `asShot` is not looked at any
  // more.
  if (byCamera) {
    const graded = byCamera.filter((one) => one.graded).length;
    const total = byCamera.length;
    if (graded === 0) return them(total);
    if (graded < total)
      return `${graded} of ${total} cameras ${graded === 1 ? 'is' : 'are'} graded. ${ask} any of them.`;
    return total === 1 ? `The camera is graded. ${ask} it.` : `All ${total} cameras are graded. ${ask} any of them.`;
  }
  const whole = cameras === 1 ? 'The camera is graded.' : `All ${cameras} cameras are graded.`;
  if (asShot === 0) return `${whole} ${ask} any of them.`;
  if (asShot === cameras)
    return cameras === 1
      ? `This camera wasn't shot flat, so it stays as shot. ${them(1)}`
      : `These cameras weren't shot flat, so they stay as shot. ${them(cameras)}`;
  const stay =
    asShot === 1 ? "1 wasn't shot flat, so it stays as shot." : `${asShot} weren't shot flat, so they stay as shot.`;
  // Reached only when some cameras, but not all, stay as shot. With 3 cameras and 1 as shot it
  // begins "2 of 3 cameras are graded. 1 wasn't shot flat".
  return `${cameras - asShot} of ${cameras} cameras are graded. ${stay} ${ask} any of them.`;
}
