import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { newPending, type Pending, type Recorder } from './recorder.ts';
import type { Writer } from './steps.ts';
import { endTurnNotice, noteTurn } from './turnNotice.ts';

interface Naming {
  who: Writer;
  label: string;
}

export interface TurnOptions extends Partial<Naming> {
  /** Refuses while another writer's turn is open, and ends this writer's earlier ones. */
  exclusive?: boolean;
  /** For a writer that may never say that it is done: the turn ends this long after its last write. */
  idleMs?: number;
}

export interface TurnParts {
  project: Folder;
  /** Names the open turn for the next process, should this one not live to end it. */
  turnFile: string;
  recorder: Recorder;
  inTurn: <Result>(work: () => Promise<Result>) => Promise<Result>;
  sweep: (group?: Pending) => Promise<void>;
  keepSmall: () => Promise<void>;
  onError: (failure: unknown) => void;
}

/** The times in which agents work: what nobody else claims then is theirs. */
export function createTurns({ project, turnFile, recorder, inTurn, sweep, keepSmall, onError }: TurnParts) {
  const timers = new Map<Pending, NodeJS.Timeout>();
  const ended = new WeakMap<Pending, HistoryStep | null>();

  const quiet = () => endTurnNotice(project).catch(onError);

  async function end(turn: Pending, naming?: Naming): Promise<HistoryStep | null> {
    if (ended.has(turn)) return ended.get(turn)!;
    clearTimeout(timers.get(turn));
    timers.delete(turn);
    await sweep(turn);
    Object.assign(turn, naming);
    const step = await recorder.endTurn(turn);
    ended.set(turn, step);
    if (!recorder.turns.length) await Promise.all([rm(turnFile, { force: true }), quiet()]);
    await keepSmall();
    return step;
  }

  function endWhenIdle(turn: Pending, idleMs: number): void {
    const leftMs = () => turn.endedAt + idleMs - Date.now();
    const look = async () => {
      if (ended.has(turn)) return;
      await sweep(turn);
      if (leftMs() > 0) endWhenIdle(turn, idleMs);
      else await end(turn);
    };
    timers.set(turn, setTimeout(() => void inTurn(look).catch(onError), Math.min(leftMs(), 2 ** 31 - 1)).unref());
  }

  return {
    begin: ({ who = { kind: 'agent' }, label = 'Agent at work', exclusive, idleMs }: TurnOptions = {}) =>
      inTurn(async () => {
        if (exclusive) {
          const other = recorder.turns.find((turn) => turn.who.name !== who.name);
          const name = other?.who.name ?? 'An agent';
          if (other) throw new Refusal(`${name}'s turn is open; it has to end before yours begins`);
          for (const own of recorder.turns.slice()) await end(own);
        }
        await sweep();
        await recorder.commit(recorder.outside);
        const turn = newPending(who, label, randomUUID());
        await writeJson(turnFile, { turn: turn.turn });
        await noteTurn(project, turn.turn!).catch(onError);
        recorder.turns.push(turn);
        if (idleMs !== undefined) endWhenIdle(turn, idleMs);
        return {
          id: turn.turn!,
          /** One step, or nothing when no file has changed. Where the person wrote meanwhile there are several. */
          end: (naming: Naming) => inTurn(() => end(turn, { who: naming.who, label: naming.label })),
        };
      }),

    stop() {
      for (const timer of timers.values()) clearTimeout(timer);
      return quiet();
    },
  };
}
