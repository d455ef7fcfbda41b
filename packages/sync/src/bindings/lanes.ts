/** Which life of a binding, and which version of its record, somebody has seen. */
export interface LanePlace {
  generation: number;
  revision: number;
}

interface Lane extends LanePlace {
  last: Promise<unknown>;
}

type Work<Result> = () => Result | Promise<Result>;

/**
 * Everything that reads or changes a binding runs in its lane, in the order of asking. Who read it a while ago and writes
 * now learns whether it has moved on meanwhile: that write would undo somebody else's.
 */
export function bindingLanes() {
  const lanes = new Map<string, Lane>();

  function laneOf(id: string): Lane {
    const lane = lanes.get(id) ?? { generation: 0, revision: 0, last: Promise.resolve() };
    lanes.set(id, lane);
    return lane;
  }

  function inTurn<Result>(id: string, work: (lane: Lane) => Result | Promise<Result>): Promise<Result> {
    const lane = laneOf(id);
    const done = lane.last.then(() => work(lane));
    lane.last = done.catch(() => undefined);
    return done;
  }

  return {
    generation: (id: string): number => laneOf(id).generation,
    /** Once all that was asked for before is done. */
    drained: (id: string): Promise<void> => inTurn(id, () => undefined),

    read: <Result>(id: string, work: Work<Result>): Promise<{ value: Result; at: LanePlace }> =>
      inTurn(id, async (lane) => {
        const value = await work();
        return { value, at: { generation: lane.generation, revision: lane.revision } };
      }),

    /** Whoever read it before may not write any more. */
    claim: <Result>(id: string, work: Work<Result>): Promise<Result> =>
      inTurn(id, (lane) => {
        lane.revision++;
        return work();
      }),

    /** False when the binding that was begun with has ended. */
    write: (id: string, generation: number, work: Work<unknown>): Promise<boolean> =>
      inTurn(id, async (lane) => {
        if (lane.generation !== generation) return false;
        await work();
        lane.revision++;
        return true;
      }),

    /** False when the record is no longer the one that was read; `at` follows what is written. */
    writeIf: (id: string, at: LanePlace, work: Work<unknown>): Promise<boolean> =>
      inTurn(id, async (lane) => {
        if (lane.generation !== at.generation || lane.revision !== at.revision) return false;
        await work();
        at.revision = ++lane.revision;
        return true;
      }),

    /** Ends a binding's life, unless it has ended or `test` says no: nothing that was begun in it is written any more. */
    endIf: (id: string, generation: number, test: Work<boolean>, work: Work<unknown>): Promise<boolean> =>
      inTurn(id, async (lane) => {
        if (lane.generation !== generation || !(await test())) return false;
        lane.generation++;
        lane.revision++;
        await work();
        return true;
      }),

    end: <Result>(id: string, work: Work<Result>): Promise<Result> =>
      inTurn(id, (lane) => {
        lane.generation++;
        lane.revision++;
        return work();
      }),
  };
}
