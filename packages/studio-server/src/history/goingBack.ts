import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { withWriteNoted } from '../files/cutShortWrites.ts';
import type { Adoption } from './adoption.ts';
import type { ContentStore } from './contentStore.ts';
import { newPending, type Recorder, type StepExtra } from './recorder.ts';
import { refused } from './refusals.ts';
import { historyStart, pointBefore, stateAt, type Redoable, type StepLog, type Writer } from './steps.ts';
import { checkWay, stillNamed, writeBack, type Wanted } from './writeBack.ts';

/** Files that no longer are what the steps left, and the steps that came after. */
export interface Conflict {
  files: ProjectPath[];
  newer: string[];
}

export type UndoAnswer = { ok: true; step: HistoryStep | null } | { ok: false; conflict: Conflict };

/**
 * Without a mode nothing happens where a later edit touched the same files. "just-this" goes over later edits,
 * "keep-later-edits" leaves those files alone, "back-to-before" takes the whole project back.
 */
export type UndoMode = 'just-this' | 'keep-later-edits' | 'back-to-before';

export interface GoingBackParts {
  project: Folder;
  log: StepLog;
  contents: ContentStore;
  recorder: Recorder;
  adoption: Pick<Adoption, 'isUnderWay'>;
}

/** All of it runs in the history's turn, after a sweep: what is known of the files is what they hold. */
export function createGoingBack({ project, log, contents, recorder, adoption }: GoingBackParts) {
  /** Only what is asked for: a copy of 20,000 names is felt at every undo. */
  const heldNow = (path: ProjectPath) => recorder.seen.get(path)?.hash;

  async function write(who: Writer, label: string, all: Wanted, extra: StepExtra): Promise<HistoryStep | null> {
    const now = new Map([...all.keys()].map((path) => [path, heldNow(path)]));
    const wanted: Wanted = new Map([...all].filter(([path, hash]) => (now.get(path) ?? null) !== hash));
    const kept = await stillNamed(wanted, recorder.seen, contents);
    for (const path of kept) wanted.delete(path);
    for (const path of wanted.keys()) if (recorder.barred.has(path)) throw refused.barred(path);
    // Footage on another disk than the history is only known, not kept: going back must not be its end.
    for (const path of wanted.keys()) {
      const held = now.get(path);
      if (held !== undefined && !contents.has(held)) await contents.copyAside(join(project, path));
    }
    for (const [path, hash] of wanted) if (hash !== null && !contents.has(hash)) throw refused.contentGone(path);
    await checkWay(project, wanted);

    const group = newPending(who, label);
    const pages = [...wanted].flatMap(([path, hash]) => {
      const held = now.get(path);
      return /\.html?$/i.test(path) && hash !== null && held && contents.has(held) ? [{ path, hash, held }] : [];
    });
    const noted = await Promise.all(
      (pages.length > 1 ? pages : []).map(async ({ path, hash, held }) => ({
        path,
        now: await contents.read(held),
        after: (await contents.read(hash)).toString('utf8'),
      })),
    );
    const keyOf = (path: ProjectPath) => recorder.seen.get(path)?.key;
    await withWriteNoted(project, noted, () => writeBack({ project, contents, keyOf }, wanted));
    for (const [path, hash] of wanted) await recorder.wrote(path, hash, group);
    // An undo names also the files that were as it wants them already.
    if (extra.undoes !== undefined) for (const [path, hash] of all) if (hash === now.get(path)) kept.add(path);
    const keptInPlace = Object.fromEntries([...kept].map((path) => [path, now.get(path)!]));
    return recorder.commit(group, { ...extra, ...(kept.size && { keptInPlace }) });
  }

  const goingBack = {
    /** Takes back steps together; the newest of them may undo others. */
    async undo(ids: readonly string[], who: Writer, { mode }: { mode?: UndoMode } = {}): Promise<UndoAnswer> {
      const steps = log.steps.filter(({ id }) => ids.includes(id)).toReversed();
      const newest = steps[0];
      const oldest = steps.at(-1);
      if (!newest || !oldest || steps.length < ids.length) throw refused.pointGone();
      if (mode === 'back-to-before') {
        const label = `Went back to before: ${oldest.label}`;
        return { ok: true, step: await goingBack.restore(pointBefore(log, oldest.id), who, label) };
      }
      const wanted: Wanted = new Map();
      const conflicts = new Set<ProjectPath>();
      for (const { files } of steps)
        for (const { path, before, after } of files) {
          const holds = wanted.has(path) ? wanted.get(path) : (heldNow(path) ?? null);
          if (holds !== after) conflicts.add(path);
          wanted.set(path, before);
        }
      if (conflicts.size && mode === undefined) {
        return { ok: false, conflict: { files: [...conflicts], newer: newerThan(log, oldest.id, ids) } };
      }
      if (mode === 'keep-later-edits') for (const path of conflicts) wanted.delete(path);
      const label = `${newest.label.startsWith('Undo: ') ? 'Redo' : 'Undo'}: ${plainLabel(newest)}`;
      const others = steps.slice(1).map(({ id }) => id);
      const { targets } = newest;
      const extra = { undoes: newest.id, ...(others.length && { alsoUndoes: others }), ...(targets && { targets }) };
      return { ok: true, step: await write(who, label, wanted, extra) };
    },

    /** Makes undone steps again, where their files still are as the steps found them. */
    async redo({ ids, by }: Redoable, who: Writer, { overLaterEdits = false } = {}): Promise<UndoAnswer> {
      const steps = log.steps.filter(({ id }) => ids.includes(id));
      const wanted: Wanted = new Map();
      const conflicts = new Set<ProjectPath>();
      for (const { files } of steps)
        for (const { path, before, after } of files) {
          const holds = wanted.has(path) ? wanted.get(path) : (heldNow(path) ?? null);
          // The undo has left a file there that a page named.
          if (holds !== before && holds !== after) conflicts.add(path);
          wanted.set(path, after);
        }
      if (conflicts.size && !overLaterEdits)
        return { ok: false, conflict: { files: [...conflicts], newer: newerThan(log, by, ids) } };
      const label = `Redo: ${plainLabel(steps.at(-1)!)}`;
      return { ok: true, step: await write(who, label, wanted, { undoes: by, redoes: ids }) };
    },

    async restore(point: string, who: Writer, label: string): Promise<HistoryStep | null> {
      const state = stateAt(log, point);
      if (!state) throw refused.pointGone();
      if (point === historyStart && adoption.isUnderWay()) throw refused.startingCopy();
      if (!state.size && recorder.seen.size) throw refused.removesAll();
      const wanted: Wanted = new Map([...recorder.seen.keys()].map((path) => [path, null]));
      for (const [path, hash] of state) wanted.set(path, hash);
      return write(who, label, wanted, { restoredTo: point });
    },
  };
  return goingBack;
}

const plainLabel = ({ label }: HistoryStep) => label.replace(/^(?:Undo|Redo): /, '');

const newerThan = ({ steps }: StepLog, id: string, except: readonly string[]) =>
  steps
    .slice(steps.findIndex((step) => step.id === id) + 1)
    .map((step) => step.id)
    .filter((other) => !except.includes(other));
