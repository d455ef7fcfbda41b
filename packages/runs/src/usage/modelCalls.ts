/*
 * Adds up what one run spent on its model, in time and tokens. Calls come in as a begin and end
 * pair or already timed through add, and fields sums up whatever has been collected so far.
 * Figures that no call supplied stay undefined instead of zero.
 */
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, numberOf } from '@vantora/agents/parsers/parser.ts';

export interface Tokens {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
}

/** The last three are known only of calls that pass the app's own gateway. */
interface ModelCall extends Omit<Extract<RunEvent, { type: 'model-call' }>, 'type'> {
  sentMs?: number;
  headersMs?: number;
  requestBytes?: number;
}

/**
 * With one side missing the other is returned as it is, so undefined means that nothing is known
 * and not that nothing was used.
 */
export function addTokens(sum: Tokens | undefined, more: Tokens | undefined): Tokens | undefined {
  if (!sum || !more) return sum ?? more;
  const add = (name: keyof Tokens) => sum[name] + more[name];
  return { input: add('input'), output: add('output'), cacheRead: add('cacheRead'), cacheWrite: add('cacheWrite') };
}

/** What a turn has cost, from the line that ends it. */
export function tokensOfLine({ type, usage: given }: Fields): Tokens | undefined {
  const usage = fieldsOf(given);
  if (!usage || (type !== 'result' && type !== 'turn.completed')) return undefined;
  // Takes the first name with a count other than zero, since find(Boolean) passes over 0 as well
  // as a missing value; if none is left the count is 0.
  const count = (...names: string[]) => names.map((name) => numberOf(usage[name])).find(Boolean) ?? 0;
  return {
    input: count('input_tokens', 'input'),
    output: count('output_tokens', 'output'),
    cacheRead: count('cache_read_input_tokens', 'cached_input_tokens', 'cacheRead'),
    cacheWrite: count('cache_creation_input_tokens', 'cacheWrite'),
  };
}

/** How long one run waited for its model. */
export function createModelCalls() {
  const calls: (ModelCall & { at: Epoch; ms?: number })[] = [];
  // Calls without the figure drop out, so each list may be shorter than calls. The rising order is
  // what middle and at(-1) rely on.
  const known = (name: 'ms' | 'firstEventMs' | 'sentMs' | 'headersMs' | 'requestBytes' | 'cacheRead' | 'cacheWrite') =>
    calls.flatMap((call) => call[name] ?? []).toSorted((a, b) => a - b);
  // Undefined for an empty list lets the cache figures fall back to the turn's tokens; a 0 would
  // block that.
  const total = (values: number[]) => (values.length ? values.reduce((sum, value) => sum + value, 0) : undefined);
  // Takes the lower middle of an even number: four values give index 1. An empty list gives index
  // -1 and so undefined.
  const middle = (values: number[]) => values[Math.floor((values.length - 1) / 2)];

  return {
    begin: (call: ModelCall, at: Epoch) => void calls.push({ ...call, at }),
    end(id: string, at: Epoch) {
      // An id may come back, so the latest call that is still open is closed; an end without one
      // is ignored.
      const call = calls.findLast((one) => one.id === id && one.ms === undefined);
      // The wait before the first event is added on top: begun at 1000 with firstEventMs 300 and
      // ended at 1500, a call took 800.
      if (call) call.ms = at - call.at + (call.firstEventMs ?? 0);
    },
    /** A call that the app's own gateway has timed. */
    add: ({ totalMs, ...call }: Partial<ModelCall> & { totalMs?: number }, at: Epoch) =>
      void calls.push({ id: '', ...call, at, ...(totalMs !== undefined && { ms: totalMs }) }),
    fields(tokens?: Tokens) {
      if (!calls.length) return {};
      const [sent, first, whole] = [known('sentMs'), known('firstEventMs'), known('ms')];
      return {
        llm_calls: calls.length,
        llm_model: calls.findLast(({ model }) => model)?.model,
        llm_sent_p50_ms: middle(sent),
        llm_sent_max_ms: sent.at(-1),
        llm_headers_p50_ms: middle(known('headersMs')),
        llm_first_event_p50_ms: middle(first),
        llm_first_event_max_ms: first.at(-1),
        llm_call_p50_ms: middle(whole),
        llm_call_max_ms: whole.at(-1),
        llm_call_total_ms: total(whole),
        llm_request_bytes: total(known('requestBytes')),
        llm_cache_read_tokens: total(known('cacheRead')) ?? tokens?.cacheRead,
        llm_cache_write_tokens: total(known('cacheWrite')) ?? tokens?.cacheWrite,
      };
    },
  };
}
