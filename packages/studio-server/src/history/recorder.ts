import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { FileFacts } from '../files/fileFacts.ts';
import { isRecorded, readFacts, unlessBarred } from '../files/projectFiles.ts';
import { createBarredPaths } from './barredPaths.ts';
import type { ContentStore } from './contentStore.ts';
import { OUTSIDE, standingOf, type StepLog, type Writer } from './steps.ts';
import { putStep, type LogFile } from './stepLog.ts';

/** Changes of one writer that are not a step yet. */
export interface Pending {
  who: Writer;
  label: string;
  startedAt: number;
  endedAt: number;
  /** Shared by all steps of one agent's turn. */
  turn?: string;
  changes: Map<ProjectPath, { before: string | null; after: string | null }>;
}

export type StepExtra = Pick<
  HistoryStep,
  'undoes' | 'alsoUndoes' | 'redoes' | 'restoredTo' | 'keptInPlace' | 'targets'
>;

interface Seen {
  hash: string;
  /** 0: look at the content again. */
  key: number;
}

const settleMs = 60;
const joinsWithinMs = 300;

/** Whose name may change with each letter that is typed. */
const placeOf = ({ name: _, ...place }: NonNullable<StepInfo['targets']>[number]) => JSON.stringify(place);

export const newPending = (who: Writer, label: string, turn?: string): Pending => {
  const now = Date.now();
  return { who, label, startedAt: now, endedAt: now, changes: new Map(), ...(turn && { turn }) };
};

export interface RecorderParts {
  project: Folder;
  home: Folder;
  log: StepLog;
  logFile: LogFile;
  contents: ContentStore;
  onStep: (step: HistoryStep) => void;
}

/** Knows every file's last content, and whose change each new one is. Its calls must come one after another. */
export function createRecorder({ project, home, log, logFile, contents, onStep }: RecorderParts) {
  const seenFile = join(home, 'seen.json');
  const seen = new Map<ProjectPath, Seen>();
  const outside = newPending(OUTSIDE, 'Changed by another program');
  const turns: Pending[] = [];
  let joinable: { key: string; id: string } | undefined;
  const barred = createBarredPaths(project, home);
  let baselineGrew = false;

  /** Nothing, too, for a file in a folder that may not be entered. */
  const factsOf = (path: ProjectPath) => unlessBarred(readFacts(project, path));

  /** In this order: a path is barred on the disk until the log has what was found there. */
  async function saveBarred(): Promise<void> {
    if (baselineGrew && !(await logFile.rewrite())) return;
    baselineGrew = false;
    await barred.save();
  }

  async function commit(group: Pending, extra: StepExtra = {}): Promise<HistoryStep | null> {
    if (!group.changes.size && !extra.keptInPlace) return null;
    const step: HistoryStep = {
      id: randomUUID(),
      who: group.who,
      label: group.label,
      startedAt: group.startedAt,
      endedAt: Math.max(group.endedAt, log.steps.at(-1)?.endedAt ?? 0),
      files: [...group.changes].map(([path, change]) => ({ path, ...change })),
      ...(group.turn && { turn: group.turn }),
      ...extra,
    };
    group.changes = new Map();
    await write(step);
    return step;
  }

  async function write(step: HistoryStep) {
    await saveBarred();
    putStep(log.steps, step);
    await logFile.add(step);
    onStep(step);
  }

  async function note(group: Pending, path: ProjectPath, before: string | null, after: string | null) {
    // Each step must begin where the one before it left the file.
    for (const other of [outside, ...turns]) if (other !== group && other.changes.has(path)) await commit(other);
    const first = group.changes.get(path)?.before;
    if (!group.changes.size) group.startedAt = Date.now();
    group.endedAt = Date.now();
    if ((first === undefined ? before : first) === after) group.changes.delete(path);
    else group.changes.set(path, { before: first === undefined ? before : first, after });
  }

  /** Keeps what the file holds now. Nothing when it is gone or may not be read. */
  async function take(path: ProjectPath, facts: FileFacts): Promise<Seen | undefined> {
    const isLarge = facts.size > 1 << 20;
    // Within the disk's tick another write would not show, and a large file should be read only once.
    if (isLarge && !facts.key) await wait(settleMs);
    const before = isLarge ? await factsOf(path) : facts;
    if (!before) return undefined;
    const hash = await unlessMissing(contents.keep(join(project, path), before)).catch(async (failure: unknown) => {
      if (!(await barred.check(path))) throw failure;
      return undefined;
    });
    if (!hash) return undefined;
    const after = await factsOf(path);
    return { hash, key: after?.key === before.key ? before.key : 0 };
  }

  const wasEverKnown = (path: ProjectPath) =>
    log.baseline.has(path) || log.steps.some(({ files }) => files.some((file) => file.path === path));

  /** Looks at a file; what changed since the last look is `group`'s. */
  async function look(path: ProjectPath, facts: FileFacts | undefined, group: Pending): Promise<void> {
    const known = seen.get(path);
    if (known?.key && known.key === facts?.key) return;
    const now = facts && (await take(path, facts));
    if (!now && (await barred.check(path))) return;
    if (now) seen.set(path, now);
    else seen.delete(path);
    if (now && !known && barred.has(path) && !wasEverKnown(path)) {
      // As a new file it would be removed by the next undo.
      log.baseline.set(path, now.hash);
      baselineGrew = true;
    } else if (now?.hash !== known?.hash) await note(group, path, known?.hash ?? null, now?.hash ?? null);
  }

  const recorder = {
    seen: seen as ReadonlyMap<ProjectPath, Seen>,
    outside,
    turns,
    commit,
    take,
    look,
    factsOf,
    barred,
    saveBarred,
    /** Who changes files when nobody says so. */
    someone: () => turns.at(-1) ?? outside,
    /** Whether anything, or this file, was changed and is no step yet. */
    isPending: (path?: ProjectPath) =>
      [outside, ...turns].some(({ changes }) => (path === undefined ? changes.size > 0 : changes.has(path))),
    know: (path: ProjectPath, file: Seen) => void seen.set(path, file),
    /** Nothing was written to it since the last look. */
    isKnown: ({ path, key }: FileFacts) => key !== 0 && seen.get(path)?.key === key,

    async lookAt(paths: Iterable<ProjectPath>, group: Pending): Promise<void> {
      for (const path of paths) if (isRecorded(path)) await look(path, await factsOf(path), group);
    },

    /** For a content that the history itself has put there: it need not be read again. */
    async wrote(path: ProjectPath, hash: string | null, group: Pending): Promise<void> {
      const facts = await readFacts(project, path);
      if (hash === null || !facts) return look(path, facts, group);
      const before = seen.get(path)?.hash ?? null;
      seen.set(path, { hash, key: facts.key });
      return note(group, path, before, hash);
    },

    /** Puts the file's content now in place of the last known one, wherever that stands. True when it differs. */
    async amend(path: ProjectPath): Promise<boolean> {
      const was = seen.get(path);
      const facts = await factsOf(path);
      const now = facts && (await take(path, facts));
      if (!now || now.hash === was?.hash) return false;
      if (!was && wasEverKnown(path)) return false; // it comes back, which is a change
      seen.set(path, now);
      if (!was) {
        log.baseline.set(path, now.hash);
        return true;
      }
      const newer = (hash: string | null) => (hash === was.hash ? now.hash : hash);
      if (log.baseline.get(path) === was.hash) log.baseline.set(path, now.hash);
      for (const { files } of log.steps)
        for (const file of files)
          if (file.path === path) Object.assign(file, { before: newer(file.before), after: newer(file.after) });
      for (const { changes } of [outside, ...turns]) {
        const change = changes.get(path);
        if (change) Object.assign(change, { before: newer(change.before), after: newer(change.after) });
      }
      return true;
    },

    /** A step at once, or a part of the one before where both have the same key and follow each other closely. */
    async finish(group: Pending, info: Omit<StepInfo, 'label'>): Promise<HistoryStep | null> {
      const { coalesceKey, coalesceMs = joinsWithinMs, targets } = info;
      const last = log.steps.at(-1);
      const joins =
        coalesceKey !== undefined &&
        last !== undefined &&
        joinable?.key === coalesceKey &&
        joinable.id === last.id &&
        (coalesceMs === null || group.startedAt - last.endedAt <= coalesceMs);
      if (!joins || !group.changes.size) {
        const step = await commit(group, targets?.length ? { targets } : {});
        if (step) joinable = coalesceKey === undefined ? undefined : { key: coalesceKey, id: step.id };
        return step;
      }
      const files = new Map(last.files.map((file) => [file.path, file]));
      for (const [path, { before, after }] of group.changes) {
        const first = files.get(path)?.before;
        files.set(path, { path, before: first === undefined ? before : first, after });
      }
      const { targets: before = [] } = last;
      const known = new Set(before.map(placeOf));
      const about = [...before, ...(targets ?? []).filter((target) => !known.has(placeOf(target)))];
      const step = {
        ...last,
        ...(about.length && { targets: about }),
        endedAt: group.endedAt,
        files: [...files.values()].filter(({ before, after }) => before !== after),
      };
      group.changes = new Map();
      await write(step);
      return step;
    },

    /** The turn's earlier steps get its label, which is known only at its end. */
    async endTurn(turn: Pending): Promise<HistoryStep | null> {
      await commit(turn);
      turns.splice(turns.indexOf(turn), 1);
      const { stands } = standingOf(log.steps);
      const all = log.steps.filter((step) => step.turn === turn.turn);
      const steps = all.filter(({ id }) => stands.has(id));
      for (const step of steps)
        if (step.label !== turn.label || step.who.name !== turn.who.name)
          await write({ ...step, label: turn.label, who: turn.who });
      // What the agent has taken back itself is no part of its work: nobody brings it back with the rest.
      for (const { turn: _turn, ...step } of all)
        if (!stands.has(step.id)) await write({ ...step, label: turn.label, who: turn.who });
      const last = steps.at(-1);
      if (!last) return null;
      return { ...last, label: turn.label, who: turn.who, files: filesOfSteps(steps) };
    },

    async loadSeen(state: ReadonlyMap<ProjectPath, string>): Promise<void> {
      await barred.load();
      const kept = (await readJsonOr(seenFile, {}).catch(() => ({}))) as Record<string, Seen>;
      for (const [path, hash] of state) {
        // Without its content the file is read again, which keeps it.
        const isKnown = kept[path]?.hash === hash && contents.has(hash);
        seen.set(path, { hash, key: isKnown ? Number(kept[path]!.key) || 0 : 0 });
      }
    },
    saveSeen: () => writeJson(seenFile, Object.fromEntries(seen)),
  };
  return recorder;
}

export type Recorder = ReturnType<typeof createRecorder>;

/** What several steps changed together. */
export function filesOfSteps(steps: readonly HistoryStep[]): HistoryStep['files'] {
  const files = new Map<ProjectPath, HistoryStep['files'][number]>();
  for (const file of steps.flatMap((step) => step.files))
    files.set(file.path, { ...file, before: (files.get(file.path) ?? file).before });
  return [...files.values()].filter(({ before, after }) => before !== after);
}
