/*
 * Turns one scripted answer into server-sent events, in one of three wire formats. A factory
 * closes over a send function and returns a speaker whose methods write to it at once; only what
 * later events must repeat is kept. The caller calls begin first, puts text pieces between
 * startText and endText, and finishes with end, since the opening calls set the index or id that
 * the following pieces carry. That state belongs to a single answer, so another answer needs a new
 * speaker.
 */
import type { Wire } from './request.ts';
import type { Call } from './scenes.ts';

/** Says one answer in the form of a protocol, piece by piece. */
export interface Speaker {
  begin(): void;
  startText(): void;
  text(words: string): void;
  endText(): void;
  call(call: Call & { namespace?: string }): void;
  end(called: boolean): void;
}

/**
 * Takes up to ten base-36 digits from behind the "0." of a random number. Nothing checks for
 * duplicates.
 */
const newId = (kind: string) => `${kind}_${Math.random().toString(36).slice(2, 12)}`;

type Send = (text: string) => void;

/** Both of these name each event twice. */
const namedEvents = (send: Send) => (type: string, fields: object) =>
  send(`event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`);

function messages(send: Send, model?: string): Speaker {
  const event = namedEvents(send);
  // Fixed numbers, not counted from what is sent; end later reports 42 output tokens in place of
  // these 5.
  const usage = { input_tokens: 1200, cache_creation_input_tokens: 0, cache_read_input_tokens: 0, output_tokens: 5 };
  // Raised before a block opens, so the first block is 0. Text followed by a call gives 0 and 1.
  let index = -1;
  return {
    begin: () =>
      event('message_start', {
        message: { id: newId('msg'), type: 'message', role: 'assistant', model, content: [], stop_reason: null, usage },
      }),
    startText: () => event('content_block_start', { index: (index += 1), content_block: { type: 'text', text: '' } }),
    text: (text) => event('content_block_delta', { index, delta: { type: 'text_delta', text } }),
    endText: () => event('content_block_stop', { index }),
    call({ input, name }) {
      // The block opens with an empty input; the real one follows as JSON text in a single delta.
      const block = { type: 'tool_use', id: newId('toolu'), name, input: {} };
      event('content_block_start', { index: (index += 1), content_block: block });
      event('content_block_delta', { index, delta: { type: 'input_json_delta', partial_json: JSON.stringify(input) } });
      event('content_block_stop', { index });
    },
    end(called) {
      const delta = { stop_reason: called ? 'tool_use' : 'end_turn', stop_sequence: null };
      event('message_delta', { delta, usage: { output_tokens: 42 } });
      event('message_stop', {});
    },
  };
}

function responses(send: Send, model?: string): Speaker {
  const event = namedEvents(send);
  const output: object[] = [];
  // Holds the output array itself, not a copy: what done pushes is therefore in the response that
  // end sends, while begin has already written it out empty.
  const response = { id: newId('resp'), object: 'response', model, status: 'in_progress', output };
  let message = { id: '', type: 'message', role: 'assistant', status: 'in_progress', content: [] as object[] };
  let said = '';
  const add = (item: object) => event('response.output_item.added', { output_index: output.length, item });
  // An item joins the output only when done, so add and done name the same place: with one item
  // before it, add says 1, push returns 2 and done says 1.
  const done = (item: object) => event('response.output_item.done', { output_index: output.push(item) - 1, item });
  return {
    begin: () => event('response.created', { response }),
    startText() {
      said = '';
      // The new id is kept in message because text and endText have to refer to the item opened
      // here.
      add((message = { ...message, id: newId('msg') }));
    },
    text(delta) {
      said += delta;
      event('response.output_text.delta', {
        item_id: message.id,
        output_index: output.length,
        content_index: 0,
        delta,
      });
    },
    // This format repeats the whole text at the end, which is why text gathers it in said.
    endText: () =>
      done({ ...message, status: 'completed', content: [{ type: 'output_text', text: said, annotations: [] }] }),
    call({ input, name, namespace, raw }) {
      const facts = { call_id: newId('call'), name };
      // Only undefined means a function call; an empty raw string still makes a custom one. A
      // missing namespace drops out when the event becomes JSON.
      const call =
        raw === undefined
          ? { type: 'function_call', id: newId('fc'), ...facts, namespace, arguments: JSON.stringify(input) }
          : { type: 'custom_tool_call', id: newId('ctc'), ...facts, input: raw };
      add(call);
      done({ ...call, status: 'completed' });
    },
    // Takes no notice of whether a tool was called, as the output already lists the calls.
    end() {
      const usage = {
        ...{ input_tokens: 1200, output_tokens: 42, total_tokens: 1242 },
        ...{ input_tokens_details: { cached_tokens: 0 }, output_tokens_details: { reasoning_tokens: 0 } },
      };
      event('response.completed', { response: { ...response, status: 'completed', usage } });
    },
  };
}

function chat(send: Send, model?: string): Speaker {
  // Made once, so that all chunks of an answer carry the same id.
  const head = { id: newId('chatcmpl'), object: 'chat.completion.chunk', created: 1, model };
  const data = (fields: object) => send(`data: ${JSON.stringify({ ...head, ...fields })}\n\n`);
  const event = (delta: object, reason: string | null = null) =>
    data({ choices: [{ index: 0, delta, finish_reason: reason }] });
  return {
    begin: () => event({ role: 'assistant', content: '' }),
    // Text has no start or end mark here; its pieces are just deltas.
    startText() {},
    endText() {},
    text: (content) => event({ content }),
    call: ({ input, name }) =>
      event({
        tool_calls: [
          { index: 0, id: newId('call'), type: 'function', function: { name, arguments: JSON.stringify(input) } },
        ],
      }),
    end(called) {
      // The reason comes with an empty delta, then the usage with no choices, and the closing mark
      // last.
      event({}, called ? 'tool_calls' : 'stop');
      data({ choices: [], usage: { prompt_tokens: 1200, completion_tokens: 42, total_tokens: 1242 } });
      send('data: [DONE]\n\n');
    },
  };
}

export const speakers: Record<Wire, (send: Send, model?: string) => Speaker> = { messages, responses, chat };
