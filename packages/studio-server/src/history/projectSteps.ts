/*
 * Carries out undo, redo, going to a point and taking back a run, and turns each outcome into an
 * answer that a page can show. The work runs inside `stepping`, which waits for the history to
 * settle, refuses while an agent is busy and turns refusals into answers. `answer` then turns what
 * the history did into paths and texts, or throws when a later change is in the way. A project
 * rename is tried before file steps, both when stepping and when telling what can be stepped. The
 * functions share `runSteps`, which holds the run steps still under way.
 */
import type { CanStep, HistoryRow, HistoryStep, StepAnswer } from '@vantora/studio-contracts/history/historyStep.ts';
import { stepName } from '@vantora/studio-contracts/history/stepName.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { FileHistory } from './fileHistory.ts';
import type { Conflict, UndoAnswer } from './goingBack.ts';
import { plainRefusal } from './plainRefusal.ts';
import { HistoryRefusedError } from './refusals.ts';
import { PERSON, pointBefore, type Writer } from './steps.ts';
import { historyRows } from './historyRows.ts';
import type { ProjectHistories } from './projectHistories.ts';
import type { RenameSteps } from './renameSteps.ts';
import { runOf, takeBackStep } from './takeBack.ts';
import { withSettledHistory } from './withSettledHistory.ts';

type Direction = 'undo' | 'redo';

/** The app's guide, in whose name a run is taken back from its card. */
const GUIDE: Writer = { kind: 'agent', name: 'Zibbo' };

export interface ProjectStepsParts {
  /**
   * `personWritesSettled` is not called here: the whole object goes on to `withSettledHistory`.
   */
  histories: Pick<ProjectHistories, 'historyFor' | 'keepsHistory' | 'personWritesSettled'>;
  renames: Pick<RenameSteps, 'step' | 'can'>;
  /** An agent works in the project, or is about to. */
  isBusy: (project: Folder) => boolean;
  /**
   * An unknown job is answered like one without changes. `undoReference` writes its `undone` mark
   * into the `referenceChanges` found here.
   */
  findJob: (id: string) => Pick<AgentJob, 'projectPath' | 'historyEntryId' | 'referenceChanges'> | undefined;
  /** A job's card has something new to tell. */
  onJobChanged: (id: string) => void;
}

/**
 * Decides by the ending alone, in either case: `index.HTML` passes, `app.js.map` does not.
 */
const textFile = /\.(?:html?|css|m?js|json|svg|txt|md|vtt|srt)$/i;

/**
 * Carries a finished answer out of nested work: code inside `stepping` throws it, and the catch
 * there returns `answer` unchanged. `undone: true` lets a page tell "already undone" from other
 * refusals.
 */
class Unstepped extends Error {
  readonly answer: StepAnswer;
  constructor(reason: string, more: { undone?: true; refusal?: string } = {}) {
    super(reason);
    this.answer = { ok: false, reason, ...more };
  }
}

/**
 * Up to four words are all shown. Five, say a to e, become "a, b, c and 2 more", so the rest is
 * never just one. A single word stands alone, and an empty list gives an empty text.
 */
function listWords(words: readonly string[]): string {
  const shown = words.length > 4 ? [...words.slice(0, 3), `${words.length - 3} more`] : words;
  return shown.length > 1 ? `${shown.slice(0, -1).join(', ')} and ${shown.at(-1)}` : (shown[0] ?? '');
}

function whyNot({ files, newer }: Conflict, history: FileHistory, direction: Direction): string {
  // The change that stands in the way, as the person's list shows it. Changes that were taken back stand in nobody's
  // way.
  const later = historyRows(history.list()).find(
    ({ id, out, files: touched }) => !out && newer.includes(id) && touched.some(({ path }) => files.includes(path)),
  );
  // Only the first line of a label is quoted. When no listed change matches, the sentence simply
  // leaves out who was later.
  const by = later ? ` by “${later.label.split('\n')[0]}”` : '';
  return `${listWords(files)} ${files.length > 1 ? 'were' : 'was'} changed later${by}, so nothing was ${direction === 'undo' ? 'undone' : 'redone'}. Undo the later changes first.`;
}

/** Texts that a page may have open, as they were and as they are now. */
async function textsOf(history: FileHistory, step: HistoryStep) {
  const read = async (hash: string) => (await history.readBlob(hash)).toString('utf8');
  // Files that the step created or removed have no content on one side, so they are left out here.
  // The `!` marks below rely on this filter.
  const texts = step.files.filter(
    ({ path, before, after }) => textFile.test(path) && before !== null && after !== null,
  );
  return Object.fromEntries(
    await Promise.all(
      texts.map(
        async ({ path, before, after }) =>
          [path, { previous: await read(before!), restored: await read(after!) }] as const,
      ),
    ),
  );
}

/** Undo, redo and going to a step, as pages ask for them. Refusals are answers, never thrown. */
export function createProjectSteps({ histories, renames, isBusy, findJob, onJobChanged }: ProjectStepsParts) {
  /** Two quick presses on a run's card are one. */
  const runSteps = new Map<string, Promise<StepAnswer>>();

  // Must be called within `stepping`, because a conflict is thrown as `Unstepped`. `direction`
  // only words that conflict. `step` is handed back when given, and a success that made no step
  // has empty `files` and `texts`.
  async function answer(
    history: FileHistory,
    done: UndoAnswer,
    direction: Direction,
    step?: string,
  ): Promise<StepAnswer> {
    if (!done.ok) throw new Unstepped(whyNot(done.conflict, history, direction));
    const { step: made } = done;
    return {
      ok: true,
      ...(step !== undefined && { step }),
      files: made?.files.map(({ path }) => path) ?? [],
      texts: made ? await textsOf(history, made) : {},
    };
  }

  /** Behind the writes that are under way, and with nobody else at work. */
  async function stepping(
    project: Folder,
    busyWords: string,
    work: (history: FileHistory) => Promise<StepAnswer>,
  ): Promise<StepAnswer> {
    try {
      return await withSettledHistory(histories, project, async (history) => {
        // Asked inside the callback and not before it, so an agent that started during the wait
        // still stops the step.
        if (isBusy(project)) throw new Unstepped(busyWords);
        // An `Unstepped` from `work` passes through here as well, and the catch below can return
        // its answer only if it is still an `Unstepped` afterwards.
        return work(history).catch((failure: unknown) => {
          throw plainRefusal(failure, project, dirname(history.home));
        });
      });
    } catch (failure) {
      if (failure instanceof Unstepped) return failure.answer;
      const refusal = failure instanceof HistoryRefusedError ? { refusal: failure.kind } : {};
      if (failure instanceof Error && failure.name === 'Refusal')
        return { ok: false, reason: failure.message, ...refusal };
      // Other failures are real errors and reach the caller as a rejection; of the functions here,
      // `undoReference` alone turns them into a reason.
      throw failure;
    }
  }

  // Throws when the id is unknown, so callers need no check of their own, but they must call it
  // within `stepping` for the refusal to become an answer.
  const find = (history: FileHistory, id: string) => {
    const step = history.list().find((other) => other.id === id);
    if (!step) throw new Unstepped("This change is no longer in the project's history.");
    return step;
  };

  return {
    /** The undo and redo keys. */
    step: async (project: Folder, direction: Direction) =>
      (await renames.step(project, direction)) ??
      stepping(
        project,
        `${direction === 'undo' ? 'Undo' : 'Redo'} is available when Zibbo finishes.`,
        async (history) => {
          const done = await history.step(direction, PERSON);
          if (!done) throw new Unstepped(`There is nothing to ${direction}.`);
          return answer(history, done, direction, done.ids[0]);
        },
      ),

    /** One change of the list, whatever came after it elsewhere. */
    undoOne: (project: Folder, id: string) =>
      stepping(project, 'Undo is available when Zibbo finishes.', async (history) => {
        if (find(history, id).undone) throw new Unstepped('That change is already undone.', { undone: true });
        return answer(history, await history.undo([id], PERSON), 'undo', id);
      }),

    /** The project as it was before or after a step. */
    goTo: (project: Folder, id: string, side: 'before' | 'after') =>
      stepping(
        project,
        `Going ${side === 'before' ? 'back' : 'forward'} is available when Zibbo finishes.`,
        async (history) => {
          // Comes before the list is read, so that a step it adds is already there for `find` and
          // `pointBefore`.
          await history.checkpoint();
          const { label } = find(history, id);
          // A step's own id names the point just after it; the point before it has to be worked
          // out from the list.
          const point = side === 'before' ? pointBefore({ steps: history.list() }, id) : id;
          const step = await history.restore(
            point,
            PERSON,
            `Went ${side === 'before' ? 'back to before' : 'to'}: ${label}`,
          );
          // Restoring reports no conflict, so its result is wrapped as a success and the direction
          // has no effect here.
          return answer(history, { ok: true, step }, 'undo');
        },
      ),

    /** A whole run, from its card. */
    async stepRun(jobId: string, direction: Direction): Promise<StepAnswer> {
      const job = findJob(jobId);
      if (!job?.historyEntryId) return { ok: false, reason: `This run has nothing to ${direction}.` };
      const words = `${direction === 'undo' ? 'Undo' : 'Redo'} is available when Zibbo finishes.`;
      // The direction is part of the key, so a redo never receives the answer of an undo of the
      // same run that is still under way.
      const key = `${job.historyEntryId} ${direction}`;
      const done =
        runSteps.get(key) ??
        stepping(job.projectPath, words, async (history) => {
          const steps = history.list();
          const own = steps.find(({ id }) => id === job.historyEntryId);
          if (!own) throw new Unstepped("This run is no longer in the project's history.");
          // A run can be partly undone. With [true, false, false] both directions go ahead: undo
          // is refused only when all steps are out, redo only when none is.
          const isOut = runOf(steps, own).map(({ undone }) => undone === true);
          if (direction === 'undo' && isOut.every(Boolean))
            throw new Unstepped('This run is already undone.', { undone: true });
          if (direction === 'redo' && !isOut.includes(true)) throw new Unstepped('This run is not undone.');
          // Gives either a `declined` reason or a result that may still hold a conflict, which
          // `answer` deals with.
          const taken = await takeBackStep(history, own, direction, { who: GUIDE });
          if ('declined' in taken) throw new Unstepped(taken.declined);
          return answer(history, taken, direction, own.id);
        }).finally(() => runSteps.delete(key));
      // Nothing is awaited between the lookup and this line, so a second press cannot slip in
      // between. The removal in `finally` runs later than this, on failure too, so the next press
      // after that starts afresh.
      runSteps.set(key, done);
      return done;
    },

    /** What a run changed in another project that it was given. A run of another computer knows of none. */
    async undoReference(jobId: string, folder: Folder): Promise<{ ok: true } | { ok: false; reason: string }> {
      // Skipping changes already marked `undone` makes a repeated request end in "nothing to undo"
      // instead of a second undo.
      const change = findJob(jobId)?.referenceChanges?.find(({ dir, undone }) => dir === folder && !undone);
      if (!change) return { ok: false, reason: 'This run has nothing to undo there.' };
      if (!existsSync(folder)) return { ok: false, reason: "This project's folder is no longer there." };
      const gone = "These changes are no longer in that project's history.";
      try {
        // Asked before `stepping`, so a folder without a kept history is refused before any step
        // is tried.
        if (!(await histories.keepsHistory(folder))) return { ok: false, reason: gone };
        const done = await stepping(folder, 'Undo is available when Zibbo finishes.', async (history) => {
          const steps = history.list();
          const own = steps.find(({ id }) => id === change.entryId);
          if (!own) throw new Unstepped(gone);
          // The person has undone it in that project itself.
          if (runOf(steps, own).every(({ undone }) => undone)) return { ok: true, files: [], texts: {} };
          const taken = await takeBackStep(history, own, 'undo', { who: GUIDE });
          if ('declined' in taken) throw new Unstepped(taken.declined);
          return answer(history, taken, 'undo');
        });
        // A refusal leaves the mark below unset, so the same change can be asked for again.
        if (!done.ok) return done;
      } catch (failure) {
        return { ok: false, reason: (failure as Error).message };
      }
      // Set only after success, and before the job's card is told to look again.
      change.undone = true;
      onJobChanged(jobId);
      return { ok: true };
    },

    async canStep(project: Folder): Promise<CanStep> {
      // Yields the history, or a text saying why steps are off. Refusals are passed on as they
      // are; other failures are also noted.
      const history = await histories.historyFor(project).catch((failure: Error) => {
        if (!existsSync(project)) throw failure; // the page tells of that in its own way
        if (failure.name === 'Refusal') return failure.message;
        noteError(failure, 'canStep');
        return `This project's history could not be opened, so Undo and steps are off. ${failure.message}`;
      });
      if (typeof history === 'string') return { undo: false, redo: false, off: history };
      const { undo, redo } = history.next();
      const named = await renames.can(project);
      const isPending = history.isPending();
      const rows = historyRows(history.list());
      // A rename takes precedence, matching `step`, which tries the rename first. Without a
      // matching row there is no label.
      const labelOf = (wasRenamed: boolean, id: string | undefined) => {
        const row = rows.find((one) => one.id === id);
        return wasRenamed ? 'Rename project' : row && stepName(row);
      };
      // Changes still pending can be undone even when `undo` is empty.
      return {
        undo: named.undo || undo.length > 0 || isPending,
        redo: named.redo || redo !== undefined,
        // What was written a moment ago is the next step, and has no name yet.
        undoLabel: isPending ? undefined : labelOf(named.undo, undo[0]),
        redoLabel: labelOf(named.redo, redo?.ids[0]),
      };
    },

    /** The steps for the person's list, the oldest first. */
    async rows(project: Folder): Promise<HistoryRow[]> {
      const history = await histories.historyFor(project);
      // While an agent works, the list is read without a checkpoint. Unlike the steps above, a
      // failure to open the history is thrown to the caller.
      if (!isBusy(project)) await history.checkpoint();
      return historyRows(history.list());
    },
  };
}

export type ProjectSteps = ReturnType<typeof createProjectSteps>;
