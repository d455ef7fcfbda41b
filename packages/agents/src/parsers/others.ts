/*
 * Turns the printed lines of several agent programs into one common stream of run events, and
 * answers with a turn result at the line that ends a turn. State lives in the closure of each
 * factory, so a parser belongs to one run and must get its lines in order. Lines become loose
 * objects that are read field by field: a missing or mistyped field turns into an empty text or
 * undefined instead of throwing. Tool names and input keys are translated by `inClaudeWords`
 * before a call is told, and a call's result must carry the same id as its start.
 */
import type { TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';

import { createClaudeParser } from './claude.ts';
import {
  type Emit,
  type Fields,
  type LineParser,
  emitWhole,
  fieldsOf,
  listOf,
  numberOf,
  parseObject,
  renameKeys,
  retryOf,
  textOf,
} from './parser.ts';
import { emitToolResult, emitToolUse } from './toolCalls.ts';
import { type ToolNames, commonTools, copilotTools, grokTools, opencodeTools } from './toolNames.data.ts';

/**
 * A name that the table lacks stays as it is, with its keys unchanged. Input that is no plain
 * object becomes an empty one, so callers can rely on getting fields.
 */
export function inClaudeWords(names: ToolNames, name: string, input: unknown): { name: string; input: Fields } {
  const [known, keys] = names[name] ?? [name];
  return { name: known, input: renameKeys(fieldsOf(input) ?? {}, keys) };
}

/** Claude's form with tools of its own names. */
export function createGrokParser(): LineParser {
  // Made once for the run and not for each line, so that whatever it remembers between lines is
  // kept.
  const parse = createClaudeParser();
  return (line, emit) => {
    const event = parseObject(line);
    const message = fieldsOf(event?.message);
    // Anything but an assistant message with a content list goes on as the original text, also a
    // line that is not JSON.
    if (event?.type !== 'assistant' || !Array.isArray(message?.content)) return parse(line, emit);
    // `listOf` drops blocks that are no objects. The translated name and input are spread last so
    // that they replace the block's own, while its id stays.
    const content = listOf(message.content).map((block) =>
      block.type === 'tool_use' ? { ...block, ...inClaudeWords(grokTools, textOf(block.name), block.input) } : block,
    );
    // The inner parser takes text, so the changed event has to be written out as one line again.
    return parse(JSON.stringify({ ...event, message: { ...message, content } }), emit);
  };
}

/**
 * A step is told in several updates that share a `step_index`. Updates of answers and tools emit
 * events, and the `result` event alone ends the turn.
 */
export function createAgyParser(): LineParser {
  const seen = new Set<string>();
  let answer: { index: unknown; text: string } | undefined;

  function readAnswer({ state, step_index: index, text_delta: delta }: Fields, emit: Emit) {
    const text = textOf(delta);
    // A text from another step opens a new block of prose. An empty delta opens none, so a step
    // without words leaves no trace.
    if (text && answer?.index !== index) {
      answer = { index, text: '' };
      emit({ type: 'prose', kind: 'text', text: '', starts: true });
    }
    if (text) {
      answer!.text += text;
      emit({ type: 'prose', kind: 'text', text, starts: false });
    }
    // The closing update need not carry text. With deltas "Hel" and "lo" for step 3, its DONE
    // gives the output "Hello"; a DONE for a step that said nothing finds another index and gives
    // nothing.
    const whole = answer?.index === index ? answer?.text : '';
    if (state === 'DONE' && whole) emit({ type: 'output', text: whole });
  }

  function readTool(step: Fields, emit: Emit) {
    // Made from the step's index, so later updates find the call that the first one began.
    const id = `agy-step-${String(step.step_index)}`;
    const tool = fieldsOf(step.tool) ?? step;
    // The first update announces the call, with the arguments it has by then; later ones go
    // straight to the state check.
    if (!seen.has(id)) {
      seen.add(id);
      const name = textOf(tool.tool_name) || textOf(tool.name);
      emitToolUse(emit, { id, ...inClaudeWords(commonTools, name, tool.arguments ?? tool.input) });
    }
    // A step that is still running has no result yet. One whose first update is already DONE gets
    // both its start and its result from that line.
    if (step.state !== 'DONE' && step.state !== 'ERROR') return;
    emitToolResult(emit, id, textOf(tool.output) || textOf(step.error), step.state === 'ERROR');
  }

  return (line, emit) => {
    const event = parseObject(line) ?? {};
    const step = fieldsOf(event.step_update);
    if (event.event === 'result') {
      const { error, response, status } = fieldsOf(event.result) ?? {};
      // A missing status counts as a failure too.
      const isError = status !== 'SUCCESS';
      return { reply: (isError && textOf(error)) || textOf(response), isError };
    }
    if (step?.step_type === 'agent_response') readAnswer(step, emit);
    if (step?.step_type === 'tool') readTool(step, emit);
    return undefined;
  };
}

/**
 * Every step of the model ends with a line of its own; the last one's texts are the answer. `tailTurn`: for a reader
 * that may never see that line, each text answers already.
 */
export function createOpencodeParser({ tailTurn = false } = {}): LineParser {
  let texts: string[] = [];
  return (line, emit) => {
    const { error, part, type } = parseObject(line) ?? {};
    const { callID, id, state, text, tool } = fieldsOf(part) ?? {};
    // Ends the turn at once. The most specific words win; `textOf(error)` at the end serves an
    // error that is a plain string and so has no fields.
    if (type === 'error') {
      const { data, message, name } = fieldsOf(error) ?? {};
      return {
        reply: textOf(fieldsOf(data)?.message) || textOf(message) || textOf(name) || textOf(error),
        isError: true,
      };
    }
    if (type === 'step_start') texts = [];
    if (type === 'tool_use') {
      const call = textOf(callID) || textOf(id);
      const { error: failure, input, output, status } = fieldsOf(state) ?? {};
      // One line holds both the call and its outcome, so start and result are emitted together
      // under the same id.
      emitToolUse(emit, { id: call, ...inClaudeWords(opencodeTools, textOf(tool), input) });
      emitToolResult(emit, call, textOf(output) || textOf(failure), status === 'error');
    }
    if (type === 'text' && textOf(text)) {
      texts.push(textOf(text));
      emitWhole(emit, 'text', textOf(text));
      if (tailTurn) return { reply: texts.join('\n\n'), isError: false };
    }
    if (type !== 'step_finish') return undefined;
    const reply = texts.join('\n\n');
    // Without this, a following text with no `step_start` before it would answer with the finished
    // step's words as well.
    if (tailTurn) texts = [];
    return { reply, isError: false };
  };
}

/**
 * A message may come in pieces and then once more as a whole. Pieces are only shown; the answer is
 * gathered from the whole messages.
 */
export function createCopilotParser(): LineParser {
  let reply: string[] = [];
  let failure = '';
  let streamed = false;
  let refused: Fields = {};
  const seen = new Set<string>();

  function readMessage(type: unknown, data: Fields, emit: Emit) {
    const id = textOf(data.messageId) || textOf(data.id);
    if (type === 'assistant.message' && id && seen.has(id)) return; // told once more
    // An empty id is stored as well, but the check above asks for an id first, so messages without
    // one are not taken for repeats.
    if (type === 'assistant.message') seen.add(id);
    const text = textOf(data.deltaContent) || textOf(data.content);
    if (type === 'assistant.message_start') {
      streamed = false;
      emit({ type: 'prose', kind: 'text', text: '', starts: true });
    } else if (type === 'assistant.message_delta') {
      streamed = true;
      emit({ type: 'prose', kind: 'text', text, starts: false });
    } else if (text) {
      reply.push(text);
      // The pieces have already shown this text, so it is only counted as output; `emitWhole`
      // would show it again.
      if (streamed) emit({ type: 'output', text });
      else emitWhole(emit, 'text', text);
    }
  }

  return (line, emit) => {
    const { type, ...event } = parseObject(line) ?? {};
    const data = fieldsOf(event.data) ?? {};
    const id = textOf(data.toolCallId);
    switch (type) {
      case 'assistant.message_start':
      case 'assistant.message_delta':
      case 'assistant.message':
        readMessage(type, data, emit);
        return undefined;
      case 'tool.execution_start': {
        reply = []; // what was said before a call is not the answer
        const server = textOf(data.mcpServerName);
        // A server "files" with the tool "read" gives "mcp__files__read", which is then looked up
        // like any other name.
        const name = server ? `mcp__${server}__${textOf(data.mcpToolName)}` : textOf(data.toolName);
        emitToolUse(emit, { id, ...inClaudeWords(copilotTools, name, data.arguments) });
        return undefined;
      }
      case 'tool.execution_complete': {
        const output = textOf(fieldsOf(data.result)?.content) || textOf(fieldsOf(data.error)?.message);
        // Only an explicit false is a failure; a missing `success` is not.
        emitToolResult(emit, id, output, data.success === false);
        return undefined;
      }
      case 'model.call_failure':
        // Kept for the retry line that follows, since the status and attempt are read from here.
        refused = data;
        return undefined;
      case 'assistant.turn_retry': {
        // A `retryAttempt` of 1 is told as attempt 2, and a missing one as 1. An attempt of 0
        // would make `retryOf` leave the retry out.
        const attempt = (numberOf(refused.retryAttempt) ?? 0) + 1;
        const status = numberOf(refused.statusCode);
        // A refused key is tried twice within a second, and then told in words.
        if (status !== 401 && status !== 403) emit({ type: 'chatter', ...retryOf(attempt, undefined, status) });
        return undefined;
      }
      case 'session.error':
        // Its last line may never come.
        return { reply: (failure = textOf(data.message)), isError: true };
      case 'result':
        // An earlier `session.error` outweighs an exit code of 0. A bad exit code without such an
        // error gives an empty reply.
        return event.exitCode === 0 && !failure
          ? { reply: reply.join('\n\n'), isError: false }
          : { reply: failure, isError: true };
      default:
        return undefined;
    }
  };
}

/** Results name their tool, not their call: the oldest open call of that name is meant. */
export function createHermesParser(): LineParser {
  const open: { id: string; name: string }[] = [];
  let calls = 0;
  let said = '';
  let speaking = false;

  function readText(text: string, emit: Emit) {
    if (!speaking) emit({ type: 'prose', kind: 'text', text: '', starts: true });
    // Text after a tool call replaces what was said before it: "Looking", a call, then "Do" and
    // "ne" leaves "Done".
    said = speaking ? said + text : text;
    speaking = true;
    emit({ type: 'prose', kind: 'text', text, starts: false });
  }

  return (line, emit) => {
    const event = parseObject(line) ?? {};
    const name = textOf(event.name);
    if (event.type === 'text' && textOf(event.text)) readText(textOf(event.text), emit);
    if (event.type === 'tool_use') {
      speaking = false;
      const id = `hermes-${(calls += 1)}`;
      open.push({ id, name });
      emitToolUse(emit, { id, ...inClaudeWords(commonTools, name, event.input ?? event.arguments) });
    }
    if (event.type === 'tool_result') {
      // `findIndex` gives -1 for an unknown name, which becomes 0, the oldest open call of any
      // name. With nothing open, `splice` yields no call and the result is dropped.
      const place = Math.max(
        0,
        open.findIndex((call) => call.name === name),
      );
      const [call] = open.splice(place, 1);
      if (call) emitToolResult(emit, call.id, textOf(event.text) || textOf(event.output), event.is_error === true);
    }
    if (event.type !== 'result') return undefined;
    const failure = textOf(event.error);
    // The pieces went out as prose only, so the text is counted as output once, here.
    if (said) emit({ type: 'output', text: said });
    return { reply: failure || textOf(event.text) || said, isError: Boolean(failure) };
  };
}

/** One document at the end, printed over many lines. */
export function createOpenclawParser(): LineParser {
  let partial = '';
  const parse: LineParser = (text, emit) => readOpenclaw(parseObject(text), emit);
  parse.whole = (line) => {
    // Notices before the document are no part of it.
    if (!partial && !line.trimStart().startsWith('{')) return undefined;
    // The closing bracket of a nested object also gets as far as parsing, but that fails until the
    // outermost one has come.
    partial += `${line}\n`;
    // Only a closing bracket can end it: long documents are not parsed for every line.
    if (!line.trimEnd().endsWith('}') || !parseObject(partial)) return undefined;
    const whole = partial;
    // Emptied before answering, so that a later document starts afresh.
    partial = '';
    return whole;
  };
  return parse;
}

function readOpenclaw(document: Fields | undefined, emit: Emit): TurnResult | undefined {
  const { error, final, ok, status, toolSummary } = document ?? {};
  // An object with neither a known status nor a boolean `ok` is not the closing document, and ends
  // no turn.
  if (!['ok', 'error', 'timeout'].includes(textOf(status)) && typeof ok !== 'boolean') return undefined;
  const { calls, tools } = fieldsOf(toolSummary) ?? {};
  const count = numberOf(calls) ?? 0;
  // Only a summary of the calls is known, so one step stands for them all and ends as soon as it
  // starts, for example "3 calls: read, bash".
  if (count > 0) {
    const names = Array.isArray(tools) ? tools.filter((tool) => typeof tool === 'string') : [];
    const words = names.length ? `${count} calls: ${names.join(', ')}` : `${count} calls`;
    emit({ type: 'step', id: 'openclaw-tools', name: 'tools', target: words });
    emit({ type: 'command-end', id: 'openclaw-tools', failed: false, output: words });
  }
  const isError = ok === false || status === 'error' || status === 'timeout';
  // A failure without a message of its own falls back to the final text.
  const reply = (isError && textOf(fieldsOf(error)?.message)) || textOf(final);
  if (reply) emitWhole(emit, 'text', reply);
  return { reply, isError };
}
