/*
 * Makes and undoes an episode through the desktop and keeps the podcast store in step with it.
 * Both acts raise a flag first, store the answer, read the status anew and only then lower the
 * flag, so the page stays busy until it can show the new state. Failures of the desktop call
 * become part of the result and are not thrown. After a cut come the record of its pieces and, if
 * one was asked for, the grading.
 */
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodeRecord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { runGrade } from './gradeRuns.ts';
import { restyleNote } from '../lines/toolLines.ts';
import { episodePieces } from '../versions/pieceLabels.ts';
import { failureSentence } from '../../frame/reports.ts';
import { changePodcast, podcastOf, readStatus, type CutResult, untilIdle } from '../podcastStore.ts';

const readAnew = (project: Folder) =>
  readStatus(project).catch((failure: unknown) => console.warn('[podcast] not read:', failure));

/** Cuts the episode, or cuts it anew, by what the person has chosen. What goes wrong is told in the answer. */
export async function makeEpisode(project: Folder, given: Partial<EpisodeSettings> = {}): Promise<CutResult> {
  // What is given with the call wins over the stored picks, for this cut only.
  const settings = { ...podcastOf(project).picks, ...given };
  // Taken before the cut, to compare the new episode with it; a first episode has nothing to
  // compare and gets no note.
  const before = podcastOf(project).lined?.episode;
  changePodcast(project, { making: true, justNamed: false, runsSince: Date.now() });
  await untilIdle(project);
  const result: CutResult = await desktop.podcast
    .episode(project, settings)
    .catch((failure: unknown) => ({ ok: false, error: failureSentence(failure) }) as const);
  // A refusal for want of voices keeps the full settings and opens that question, so the same cut
  // can be asked for again. Any other outcome clears what was held.
  const needsVoices = !result.ok && result.voices === true;
  changePodcast(project, {
    result,
    // What the last cut was made with is in its record from now on.
    ...(result.ok && { picks: {}, back: null }),
    heldForVoices: needsVoices ? settings : null,
    ...(needsVoices && { back: 'voices' }),
  });
  // A status that cannot be read is logged and comes back undefined, which skips the note and the
  // pieces but leaves the result as it is.
  const status = await readAnew(project);
  changePodcast(project, { making: false });
  if (result.ok && 'entryId' in result && status?.state === 'done' && status.episode) {
    const restyled = before && restyleNote(before, status.episode);
    // A missing note joins as empty text, and `trim` takes off the space it leaves.
    if (restyled) changePodcast(project, { result: { ...result, note: [restyled, result.note].join(' ').trim() } });
    await recordPieces(project, status.episode, result.entryId);
  }
  // Null means that no look is wanted, while `matched` stands for the grading without a look. It
  // is cleared before the run, so the next cut does not grade again by itself.
  const { lookAfter } = podcastOf(project);
  if (result.ok && lookAfter !== null) {
    changePodcast(project, { lookAfter: null });
    void runGrade(project, lookAfter === 'matched' ? undefined : lookAfter);
  }
  return result;
}

/** What the episode consists of, for its versions. */
async function recordPieces(project: Folder, episode: EpisodeRecord, entryId: string) {
  const pieces = episodePieces(episode, episode.summary);
  await desktop.podcast
    .recordEpisodePieces(project, pieces, entryId)
    .catch((failure: unknown) => console.warn('[podcast] pieces not recorded:', failure));
}

/** Takes back what a step of the history made. One at a time; answers whether it is undone. */
export async function undoEpisode(project: Folder, entryId: string): Promise<boolean> {
  const { result: before, undoing } = podcastOf(project);
  // The flag is set before the first wait, so a second press is turned away at once.
  if (undoing) return false;
  changePodcast(project, { undoing: true });
  const answer = await desktop.podcast
    .undo(project, entryId, { withPlans: true })
    .catch((failure: unknown) => ({ ok: false, reason: failureSentence(failure) }) as const);
  const note = answer.ok ? '' : answer.reason || 'That step could not be undone. Undo what came after it first.';
  // The earlier result keeps its `entryId` and only gains the reason, so the same step can still
  // be undone later. Without such a result the reason is told as a plain failure.
  const failed: CutResult = before?.ok && 'entryId' in before ? { ...before, note } : { ok: false, error: note };
  changePodcast(project, { result: answer.ok ? { ok: true, undone: true } : failed });
  await readAnew(project);
  changePodcast(project, { undoing: false });
  return answer.ok;
}
