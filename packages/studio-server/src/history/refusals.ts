/*
 * Builds the errors with which history operations decline a request, each pairing a fixed `kind`
 * for code with a sentence for the person. The entries of `refused` only return a fresh error, so
 * the caller has to throw it. HistoryClosed extends plain Error and not Refusal, so a check for
 * Refusal does not catch it.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** A refusal that callers tell apart by its kind. Nothing has been changed. */
export class HistoryRefusedError extends Refusal {
  /**
   * The name is the same for every kind, so code that tells these refusals apart has to compare
   * `kind`.
   */
  override name = 'Refusal';
  readonly kind: string;
  constructor(kind: string, sentence: string) {
    super(sentence);
    this.kind = kind;
  }
}

export const refused = {
  startingCopy: () =>
    new HistoryRefusedError(
      'starting_copy_saving',
      "The project's starting copy is still being saved; try again in a moment. Nothing was changed.",
    ),
  removesAll: () =>
    new HistoryRefusedError(
      'removes_every_file',
      'Restoring this point would remove every file in this project, so nothing was changed.',
    ),
  pointGone: () => new HistoryRefusedError('point_gone', "That point is no longer kept in this project's history."),
  contentGone: (path: string) =>
    new HistoryRefusedError(
      'version_gone',
      `An earlier version of ${path} is not kept, so this cannot be brought back.`,
    ),
  inTheWay: (path: string) =>
    new HistoryRefusedError(
      'path_in_the_way',
      `${path} is in the way, so nothing was changed. Move it, then try again.`,
    ),
  barred: (path: string) =>
    new HistoryRefusedError(
      'path_unreadable',
      `Vantora may not read ${path}, so nothing was changed. Allow it, or close the program that holds it, then try again.`,
    ),
  changedMeanwhile: (path: string) =>
    new HistoryRefusedError('changed_meanwhile', `${path} was changed at this moment. Try again.`),
};

export class HistoryClosed extends Error {
  override name = 'HistoryClosed';
  constructor(sentence = "This project's history is closed.") {
    super(sentence);
  }
}
