/*
 * Reads Claude Code's JSON output line by line and turns it into the events of a run. Each line
 * goes first to the early steps, then to `readClaudeEvent`, which emits context numbers and hands
 * the event to a reader for its type. The parser remembers which messages came in pieces, so that
 * their whole form is not told again as prose. Only a `result` event returns a value, the reply of
 * the turn; the others give undefined.
 */
import type { TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';

import { createEarlySteps } from './earlySteps.ts';
import {
  type Emit,
  type Fields,
  type LineParser,
  emitWhole,
  fieldsOf,
  listOf,
  numberOf,
  parseObject,
  retryOf,
  textOf,
} from './parser.ts';
import { emitToolResult, emitToolUse } from './toolCalls.ts';

/** Reasons for which the engine's own policy stops a call, rather than a rule that the app or the person set. */
const blockingReasons = new Set(['classifier', 'safetyCheck', 'mode', 'asyncAgent', 'sandboxOverride', 'workingDir']);

/**
 * Claude Code's output. With partial messages each text comes twice, in pieces and then whole; it reaches the job once.
 * Some messages come whole alone, also between others.
 */
export function createClaudeParser(): LineParser {
  const earlySteps = createEarlySteps();
  /** Ids of the messages whose prose came in pieces. */
  const streamed = new Set<string>();
  // Id of the message that the main agent's stream last started; empty before the first, or when
  // the stream gives no id.
  let streaming = '';

  return (line, emit) => {
    const event = parseObject(line);
    if (!event) return undefined;
    // Goes first, so that at a result or a retry the steps still open are cancelled before the
    // event itself is reported.
    earlySteps.read(event, emit);
    if (event.type === 'stream_event' && !event.parent_tool_use_id) {
      const { message, type } = fieldsOf(event.event) ?? {};
      if (type === 'message_start') {
        // An empty id marks an unnamed stream. The mark must not outlive that stream, or a later
        // message without an id would pass as streamed.
        streamed.delete('');
        streaming = textOf(fieldsOf(message)?.id);
      }
      if (type === 'content_block_delta') streamed.add(streaming);
    }
    // A stream that names no message is followed by its own.
    const id = streaming && textOf(fieldsOf(event.message)?.id);
    // After pieces of m1, a whole m1 counts as streamed, while a whole m2 does not and is emitted
    // in full.
    return readClaudeEvent(event, emit, streamed.has(id));
  };
}

function readClaudeEvent(event: Fields, emit: Emit, streamed = false): TurnResult | undefined {
  emitContext(event, emit);
  switch (event.type) {
    case 'result': {
      for (const { tool_input: input, tool_name: name, tool_use_id: id } of listOf(event.permission_denials)) {
        if (name === 'Bash') emit({ type: 'denied', id: textOf(id), command: textOf(fieldsOf(input)?.command) });
      }
      const failures = Array.isArray(event.errors) ? event.errors.filter((item) => typeof item === 'string') : [];
      // An empty result text with the errors a and b gives a reply of two lines, a and b.
      return { reply: textOf(event.result) || failures.join('\n'), isError: Boolean(event.is_error) };
    }
    case 'system':
      readNotice(event, emit);
      return undefined;
    case 'stream_event':
      readStreamed(event, emit);
      return undefined;
    case 'assistant':
      for (const block of blocksOf(event))
        readBlock(block, emit, { streamed, inner: Boolean(event.parent_tool_use_id) });
      return undefined;
    case 'user':
      for (const block of blocksOf(event)) {
        if (block.type !== 'tool_result') continue;
        emitToolResult(emit, textOf(block.tool_use_id), block.content, block.is_error === true);
      }
      return undefined;
    default:
      return undefined;
  }
}

function blocksOf(event: Fields): Fields[] {
  return listOf(fieldsOf(event.message)?.content);
}

/** What a helper of the agent says is meant for the agent; its calls are shown. */
function readBlock(block: Fields, emit: Emit, { streamed, inner }: { streamed: boolean; inner: boolean }): void {
  if (block.type === 'tool_use') {
    emitToolUse(emit, { id: textOf(block.id), name: textOf(block.name), input: fieldsOf(block.input) ?? {} });
  }
  if (inner || (block.type !== 'text' && block.type !== 'thinking')) return;
  const text = textOf(block.type === 'text' ? block.text : block.thinking);
  // Streamed thinking has already gone out as pieces and is left at that; streamed text still
  // follows once, whole, as `output`.
  if (!streamed) emitWhole(emit, block.type, text);
  else if (block.type === 'text' && text) emit({ type: 'output', text });
}

function readNotice(event: Fields, emit: Emit): void {
  const id = textOf(event.tool_use_id);
  const reason = textOf(event.decision_reason_type);
  if (event.subtype === 'permission_denied' && id) {
    // `classifier` is emitted as `blocked`; a reason outside the set, such as `rule`, becomes a
    // `denial-reason`, and an empty one emits nothing.
    if (blockingReasons.has(reason)) emit({ type: 'blocked', id, name: textOf(event.tool_name), reason });
    else if (reason) emit({ type: 'denial-reason', id, reason });
  }
  if (event.subtype === 'api_retry') {
    const { attempt, error_status, max_retries } = event;
    emit({ type: 'chatter', ...retryOf(numberOf(attempt), numberOf(max_retries), numberOf(error_status)) });
  }
  if (event.subtype === 'compact_boundary') emit({ type: 'compacted' });
}

function readStreamed(event: Fields, emit: Emit): void {
  const inner = fieldsOf(event.event) ?? {};
  const id = textOf(event.api_message_id);
  // Start and end of a model call are emitted for helpers too, both with `api_message_id` as id;
  // the prose further down is the main agent's alone.
  if (inner.type === 'message_stop') emit({ type: 'model-call-end', id });
  if (event.abandoned_blocks && !event.parent_tool_use_id) emit({ type: 'prose-cancel' });
  if (inner.type === 'message_start') emitModelCall(event, fieldsOf(inner.message) ?? {}, id, emit);
  if (event.parent_tool_use_id) return;
  const block = fieldsOf(inner.content_block);
  if (inner.type === 'content_block_start' && (block?.type === 'text' || block?.type === 'thinking')) {
    const text = textOf(block.type === 'text' ? block.text : block.thinking);
    emit({ type: 'prose', kind: block.type, text, starts: true });
  }
  const delta = fieldsOf(inner.delta);
  if (delta?.type === 'text_delta') emit({ type: 'prose', kind: 'text', text: textOf(delta.text), starts: false });
  if (delta?.type === 'thinking_delta') {
    emit({ type: 'prose', kind: 'thinking', text: textOf(delta.thinking), starts: false });
  }
}

function emitModelCall(event: Fields, message: Fields, id: string, emit: Emit): void {
  const usage = fieldsOf(message.usage) ?? {};
  const model = textOf(message.model);
  const numbers = {
    firstEventMs: numberOf(event.ttft_ms),
    cacheRead: numberOf(usage.cache_read_input_tokens),
    cacheWrite: numberOf(usage.cache_creation_input_tokens),
  };
  // Drops only what is missing: a cache count of 0 stays, since 0 and not told are different
  // facts.
  const given = Object.fromEntries(Object.entries(numbers).filter(([, value]) => value !== undefined));
  emit({ type: 'model-call', id, ...(model && { model }), ...given });
}

function emitContext(event: Fields, emit: Emit): void {
  if (event.type === 'assistant' && !event.parent_tool_use_id) {
    const usage = fieldsOf(fieldsOf(event.message)?.usage) ?? {};
    const counts = ['input_tokens', 'cache_read_input_tokens', 'cache_creation_input_tokens'];
    // Cached tokens fill the context as well: 12 new, 30,000 read and 1,500 written make 31,512. A
    // sum of 0 is not reported.
    const tokens = counts.reduce((sum, name) => sum + (numberOf(usage[name]) ?? 0), 0);
    if (tokens) emit({ type: 'context', tokens });
  }
  if (event.type === 'result') {
    const models = Object.values(fieldsOf(event.modelUsage) ?? {});
    // Takes the largest window among the models used; the leading 0 keeps an empty list from
    // giving -Infinity.
    const window = Math.max(0, ...models.map((model) => numberOf(fieldsOf(model)?.contextWindow) ?? 0));
    if (window) emit({ type: 'context', window });
  }
}
