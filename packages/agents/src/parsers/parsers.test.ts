/*
 * Feeds lines in the forms of several engines through their parsers, and compares the events and
 * turn results that come out. A table of cases goes through `read`, which makes a fresh parser for
 * each row and leaves out events that the rows do not list. The tests below the table call a
 * parser or reader directly, because they need an option, text cut at a chosen place, or an answer
 * to send back.
 */
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import { expect, test } from 'vitest';

import { createLineReader } from '@vantora/runs/lineReader.ts';
import type { EngineId } from '../engineFacts.data.ts';
import { createOpencodeLogReader } from './opencodeLog.ts';
import { createOpencodeParser } from './others.ts';
import { parsers } from './parserOf.ts';

/** Events in short: their type, id and what tells them apart. */
function read(engine: EngineId, lines: (object | string)[]) {
  // One parser serves all lines of a row, as in a run, so state carries over from line to line.
  const parse = parsers[engine]();
  const events: RunEvent[] = [];
  // Strings pass as they are, so that a row can hold notices that are not JSON. Each `map`
  // finishes before the next begins: `whole` has seen all the lines before `parse` gets its first,
  // and lines that it answers with undefined are not parsed at all.
  const results = lines
    .map((line) => (typeof line === 'string' ? line : JSON.stringify(line)))
    .map((line) => (parse.whole ? parse.whole(line) : line))
    .map((line) => (line === undefined ? undefined : parse(line, (event) => events.push(event))))
    .filter((result) => result !== undefined);
  // Events of type `tool` and those that start with `model-call` are dropped, so a row neither
  // lists them nor fails because of them.
  return { events: events.filter(({ type }) => type !== 'tool' && !type.startsWith('model-call')), results };
}

/**
 * Wraps an event as a piece of a streamed message; pieces with the same id belong together.
 */
const stream = (event: object, id = 'm1') => ({ type: 'stream_event', event, api_message_id: id });
/**
 * Begins a Write call and sends its input in pieces of at most nine characters. For the first row
 * these start with `{"meta":{` and `"file_pat`, so a key is split between two pieces and the
 * reader has to join them.
 */
const writing = (json: string, id = 'm1') => [
  stream({ type: 'message_start', message: {} }, id),
  stream(
    { type: 'content_block_start', index: 0, content_block: { type: 'tool_use', id: `use-${id}`, name: 'Write' } },
    id,
  ),
  ...json
    .match(/[\s\S]{1,9}/g)!
    .map((partial_json) =>
      stream({ type: 'content_block_delta', index: 0, delta: { type: 'input_json_delta', partial_json } }, id),
    ),
];
/**
 * A tool result for the call `t`. The rows that use it never begin such a call, which is why the
 * refused one is expected with an empty name.
 */
const result = (text: string, is_error = false) => ({
  type: 'user',
  message: { content: [{ type: 'tool_result', tool_use_id: 't', content: [{ type: 'text', text }], is_error }] },
});
/**
 * The quote in the file name arrives escaped in the JSON, and must come out bare in both target
 * and file.
 */
const step = (id: string) => ({ type: 'step', id, name: 'Write', target: 'a"b.html', file: 'a"b.html' });

// A row without an engine is read as Claude's form, and one that leaves out `events` or `results`
// expects none of them: the helper's row passes only if nothing at all is told. In the first row
// the nested "inner" path must not be taken for the file. In the retry row, status 529 with
// `retryAttempt` 1 is told as attempt 2, while the 401 after it yields no event.
test.each<{ why: string; engine?: EngineId; lines: (object | string)[]; events?: object[]; results?: object[] }>([
  {
    why: 'a file shows before its content has come',
    lines: writing('{"meta":{"file_path":"inner"},"file_path":"a\\"b.html","content":"<p'),
    events: [step('use-m1')],
  },
  {
    why: 'a call that was begun again takes its early step back',
    lines: [...writing('{"file_path":"a\\"b.html"'), stream({ type: 'message_stop' }), ...writing('{', 'm2')],
    events: [step('use-m1'), { type: 'step-cancel', id: 'use-m1' }],
  },
  {
    why: 'an answer that broke off does not count',
    lines: [{ ...stream({ type: 'message_stop' }), abandoned_blocks: { from_block_index: 0 } }],
    events: [{ type: 'prose-cancel' }],
  },
  {
    why: 'an exit code of 0 is told too',
    lines: [result('Exit code 0\nok')],
    events: [{ type: 'command-end', id: 't', failed: false, output: 'ok', exitCode: 0 }],
  },
  {
    why: 'a refused call is no failed one',
    lines: [result("The user doesn't want to proceed with this tool use.", true)],
    events: [{ type: 'blocked', id: 't', name: '' }],
  },
  {
    why: 'a helper neither speaks to the person nor fills the gauge',
    lines: [
      {
        type: 'assistant',
        parent_tool_use_id: 'p',
        message: { content: [{ type: 'text', text: 'inner' }], usage: { input_tokens: 9 } },
      },
    ],
  },
  {
    why: 'a message that comes whole between streamed ones is shown, and a streamed one once',
    lines: [
      stream({ type: 'message_start', message: { id: 'm1' } }),
      stream({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } }),
      stream({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text: 'in pieces' } }),
      ...['m1', 'm2'].map((id) => ({
        type: 'assistant',
        message: { id, content: [{ type: 'text', text: id === 'm1' ? 'in pieces' : 'whole' }] },
      })),
    ],
    events: [
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'in pieces', starts: false },
      { type: 'output', text: 'in pieces' },
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'whole', starts: false },
      { type: 'output', text: 'whole' },
    ],
  },
  {
    why: 'Copilot: a message that is told twice stands once in the answer',
    engine: 'copilot',
    lines: [
      ...[1, 2].map(() => ({ type: 'assistant.message', data: { messageId: 'a', content: 'same' } })),
      { type: 'result', exitCode: 0 },
    ],
    events: [
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'same', starts: false },
      { type: 'output', text: 'same' },
    ],
    results: [{ reply: 'same', isError: false }],
  },
  {
    why: 'Codex: a command that failed without a code, and the last message as the answer',
    engine: 'codex',
    lines: [
      'a notice',
      { type: 'item.completed', item: { id: 'c', type: 'command_execution', command: 'x', status: 'failed' } },
      { type: 'item.completed', item: { type: 'agent_message', text: 'one' } },
      { type: 'item.completed', item: { type: 'agent_message', text: 'two' } },
    ],
    events: [
      { type: 'output', text: 'a notice' },
      { type: 'command', id: 'c', command: 'x' },
      { type: 'command-end', id: 'c', failed: true, output: '' },
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'one', starts: false },
      { type: 'output', text: 'one' },
      { type: 'prose', kind: 'text', text: '\ntwo', starts: false },
      { type: 'output', text: 'two' },
    ],
    results: [
      { reply: 'one', isError: false },
      { reply: 'two', isError: false },
    ],
  },
  {
    why: 'Copilot: words before a call are not the answer',
    engine: 'copilot',
    lines: [
      { type: 'assistant.message', data: { content: 'Looking.' } },
      { type: 'tool.execution_start', data: { toolCallId: 'v', toolName: 'report_intent', arguments: {} } },
      { type: 'result', exitCode: 0 },
    ],
    events: [
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'Looking.', starts: false },
      { type: 'output', text: 'Looking.' },
    ],
    results: [{ reply: '', isError: false }],
  },
  {
    why: 'Copilot: a refused call is told before it is tried again',
    engine: 'copilot',
    lines: [
      { type: 'model.call_failure', data: { statusCode: 529, retryAttempt: 1 } },
      { type: 'assistant.turn_retry', data: { reason: 'api_error' } },
      { type: 'model.call_failure', data: { statusCode: 401, retryAttempt: 0 } },
      { type: 'assistant.turn_retry', data: { reason: 'api_error' } },
    ],
    // A refused key would end the run here, before the words about it come.
    events: [{ type: 'chatter', retry: { attempt: 2, status: 529 } }],
  },
  {
    why: 'The own agent: thoughts that came in pieces are not told again behind the early sign of a call',
    engine: 'quor',
    lines: [
      { type: 'thinking_delta', text: 'Hm' },
      { type: 'tool_call_start', callId: 'c', name: 'read', input: {} },
      { type: 'thinking', text: 'Hm' },
    ],
    events: [
      { type: 'prose', kind: 'thinking', text: 'Hm', starts: true },
      { type: 'step', id: 'c', name: 'Read', target: '' },
    ],
  },
  {
    why: 'OpenClaw: a document over many lines counts once, notices before it not at all',
    engine: 'openclaw',
    lines: [
      'warming up',
      ...JSON.stringify({ status: 'timeout', error: { message: 'Too slow.' } }, null, 2).split('\n'),
    ],
    events: [
      { type: 'prose', kind: 'text', text: '', starts: true },
      { type: 'prose', kind: 'text', text: 'Too slow.', starts: false },
      { type: 'output', text: 'Too slow.' },
    ],
    results: [{ reply: 'Too slow.', isError: true }],
  },
])('$why', ({ engine = 'claude', lines, events = [], results = [] }) => {
  // Both lists are compared in full and in order, so an event too many fails as surely as a
  // missing one.
  expect(read(engine, lines)).toEqual({ events, results });
});

test('for a reader that may miss the end of a step, each text of OpenCode answers already', () => {
  // The events do not matter here, so the `emit` given below does nothing.
  const parse = createOpencodeParser({ tailTurn: true });
  const lines = [
    { type: 'text', part: { text: 'One' } },
    { type: 'step_finish' },
    { type: 'text', part: { text: 'Two' } },
  ];
  // The first text answers at once, and the end of its step answers with the same words. "Two"
  // then stands alone although no `step_start` came between, because the finished step's texts
  // were cleared.
  expect(lines.map((line) => parse(JSON.stringify(line), () => {})?.reply)).toEqual(['One', 'One', 'Two']);
});

test('what OpenCode says of a refusal stands in its log alone, which is no part of its words', () => {
  // The line break at the end matters: the reader holds back a log line at the end of its input
  // until the break has come.
  const line = (small: boolean, error: string) =>
    `timestamp=2026-12-27T09:42:24.762Z level=ERROR message="stream error" small=${small} error.error="AI_APICallError: ${error}"\n`;
  const read = createOpencodeLogReader();
  // The first log line is marked small and must not be told. Plain words stand between it and the
  // two refusals that count.
  const whole = `${line(true, 'Nobody asked')}Cannot start\n${line(false, 'Overloaded')}${line(false, 'Too many requests')}`;
  // The last 20 characters are ` Too many requests"` and the line break, so the cut falls inside
  // the last log line. The first call has to keep that beginning for the second, and not hand it
  // out as words.
  const told = [whole.slice(0, -20), whole.slice(-20)].map(read);
  expect(told.map(({ words }) => words).join('')).toBe('Cannot start\n');
  // The count goes on from one call of the reader to the next and skips the small model's line.
  // The leading `AI_APICallError: ` is cut from the words.
  expect(told.flatMap(({ events }) => events)).toEqual([
    { type: 'chatter', retry: { attempt: 1, said: 'Overloaded' } },
    { type: 'chatter', retry: { attempt: 2, said: 'Too many requests' } },
  ]);
});

// The host offers `look_at_frame` alone, so the same request is allowed for that tool and denied
// for Bash.
test.each([
  { why: 'that its profile serves', tool: 'look_at_frame', behavior: 'allow' },
  { why: 'of any other kind', tool: 'Bash', behavior: 'deny' },
])('Claude Code asks for a call $why', ({ behavior, tool }) => {
  const read = createLineReader('claude', { hostTools: () => ['look_at_frame'] });
  const request = { subtype: 'can_use_tool', tool_name: tool, tool_use_id: 'call', input: {} };
  // The reader does not just report this line: it gives back an answer, which must name the
  // request it belongs to.
  const { answer } = read(JSON.stringify({ type: 'control_request', request_id: 'asked', request }));
  // Only the fields named here are compared; the answer may hold more.
  expect(answer).toMatchObject({ response: { request_id: 'asked', response: { behavior } } });
});
