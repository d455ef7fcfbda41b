/** Of one call of a model. Milliseconds since it came: when it had left, when its answer and its first words were there, and its end. */
export interface CallTimes {
  model?: string;
  requestBytes?: number;
  sentMs?: number;
  headersMs?: number;
  firstEventMs?: number;
  /** Only of an answer that came whole. */
  totalMs?: number;
}

export function startClock() {
  const came = performance.now();
  const times: CallTimes = {};
  return {
    note: (facts: Pick<CallTimes, 'model' | 'requestBytes'>) => void Object.assign(times, facts),
    mark: (name: 'sentMs' | 'headersMs' | 'firstEventMs' | 'totalMs') =>
      void (times[name] = Math.round(performance.now() - came)),
    read: (): CallTimes => times,
  };
}

export type Clock = ReturnType<typeof startClock>;
