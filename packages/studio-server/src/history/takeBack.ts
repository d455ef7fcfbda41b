/*
 * Finds which changes of a step's turn are in effect and which are taken out, and hands the
 * fitting ones to the history in a single undo or redo. Changes that another writer took out can
 * be set aside, and their paths are returned as `skipped`. If nothing else is left to redo, the
 * answer is declined, while a request with nothing to undo or redo throws a Refusal.
 */
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FileHistory } from './fileHistory.ts';
import type { UndoAnswer } from './goingBack.ts';
import { standingOf, type Writer } from './steps.ts';

export interface TakeBackOptions {
  who: Writer;
  mode?: 'just-this' | 'back-to-before' | undefined;
  /** For an agent: what somebody else has taken out stays out, unless a mode says otherwise. */
  ownUndosOnly?: boolean;
}

export type TakenBack = (UndoAnswer | { ok: false; declined: string }) & { skipped: ProjectPath[] };

const nameOf = ({ kind, name }: Writer) => (kind === 'person' ? 'the person' : (name ?? 'another program'));

/** The step with all others that were written in its turn. */
export const runOf = (steps: readonly HistoryStep[], own: HistoryStep) =>
  steps.filter(({ id, turn }) => id === own.id || (turn !== undefined && turn === own.turn));

/** Undoes or redoes a step with the rest of its run, as one step: all of it, or nothing. */
export async function takeBackStep(
  history: Pick<FileHistory, 'list' | 'undo' | 'redo'>,
  step: HistoryStep,
  verb: 'undo' | 'redo',
  { who, mode, ownUndosOnly = false }: TakeBackOptions,
): Promise<TakenBack> {
  const steps = history.list();
  const { stands, moves } = standingOf(steps);
  const run = runOf(steps, step);
  const out = run
    .filter(({ id }) => !stands.has(id))
    .flatMap((one) => {
      // The latest move counts, since a change can be undone, redone and undone again. Steps that
      // no move took out, such as an undo itself, drop out here.
      const by = steps.findLast(({ id }) => moves.get(id)?.took.includes(one.id));
      return by ? [{ one, by }] : [];
    });
  // A mode lifts the restriction for redo only; an undo with a mode still reports what others took
  // out.
  const heeds = ownUndosOnly && !(verb === 'redo' && mode);
  const aside = out.filter(({ by }) => heeds && (by.who.kind !== who.kind || by.who.name !== who.name));
  const skipped = [...new Set(aside.flatMap(({ one }) => one.files.map(({ path }) => path)))];

  if (verb === 'undo') {
    const ids = run.map(({ id }) => id).filter((id) => stands.has(id));
    if (!ids.length) throw new Refusal('That change is already undone.');
    return { ...(await history.undo(ids, who, mode && { mode })), skipped };
  }
  const back = out.filter((entry) => !aside.includes(entry));
  if (back.length) {
    // Different steps may have taken out parts of the run; the one that took out the last listed
    // change stands for all of them.
    const redoable = { ids: back.map(({ one }) => one.id), by: back.at(-1)!.by.id };
    return { ...(await history.redo(redoable, who, { overLaterEdits: mode !== undefined })), skipped };
  }
  if (!aside.length) throw new Refusal('That change is not undone.');
  const writers = [...new Set(aside.map(({ by }) => nameOf(by.who)))].join(' and ');
  // If the person undid a.html, the answer begins "The person undid a.html after you, so nothing
  // was redone."
  const what = `${writers.charAt(0).toUpperCase()}${writers.slice(1)} undid ${skipped.join(', ')} after you`;
  const declined = `${what}, so nothing was redone. Pass mode to bring ${skipped.length > 1 ? 'them' : 'it'} back.`;
  return { ok: false, declined, skipped };
}
