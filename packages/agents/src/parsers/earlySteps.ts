import { type Emit, type Fields, fieldsOf, listOf, numberOf, textOf } from './parser.ts';
import { emitStep } from './toolCalls.ts';

interface EarlyCall {
  id: string;
  name: string;
  /** What has come of the input so far; dropped once the file is known. */
  args: string;
  opened: boolean;
}

const writers = new Set(['Write', 'Edit', 'MultiEdit']);
const mostInput = 65_536;

/**
 * The input of a call that writes a file streams in long before the call is whole, and the file's name comes first. So
 * its step can be shown at once; a call that never becomes whole takes its step back.
 */
export function createEarlySteps() {
  const messages = new Map<string, Map<number, EarlyCall>>();
  const stopped = new Set<string>();

  function withdraw(key: string, emit: Emit) {
    for (const { id, opened } of messages.get(key)?.values() ?? []) if (opened) emit({ type: 'step-cancel', id });
    messages.delete(key);
    stopped.delete(key);
  }

  /** The whole message has come: its calls stand for themselves now. */
  function settle(event: Fields) {
    const ids = new Set(listOf(fieldsOf(event.message)?.content).map((block) => textOf(block.id)));
    for (const calls of messages.values()) {
      for (const [index, call] of calls) if (ids.has(call.id)) calls.delete(index);
    }
  }

  return {
    read(event: Fields, emit: Emit): void {
      if (event.type === 'result' || event.type === 'error' || event.subtype === 'api_retry') {
        for (const key of messages.keys()) withdraw(key, emit);
      }
      if (event.type === 'assistant') settle(event);
      if (event.type !== 'stream_event') return;
      const key = JSON.stringify([textOf(event.api_message_id), textOf(event.parent_tool_use_id)]);
      const inner = fieldsOf(event.event) ?? {};
      if (inner.type === 'message_start') {
        for (const old of stopped) withdraw(old, emit);
        withdraw(key, emit);
      } else if (inner.type === 'message_stop') {
        stopped.add(key);
      } else {
        const calls = messages.get(key) ?? new Map<number, EarlyCall>();
        messages.set(key, calls);
        readBlock(calls, inner, emit);
      }
    },
  };
}

function readBlock(calls: Map<number, EarlyCall>, event: Fields, emit: Emit): void {
  const index = numberOf(event.index) ?? 0;
  const block = fieldsOf(event.content_block);
  if (event.type === 'content_block_start' && block?.type === 'tool_use') {
    const [id, name] = [textOf(block.id), textOf(block.name)];
    if (id && writers.has(name)) calls.set(index, { id, name, args: '', opened: false });
    return;
  }
  const call = calls.get(index);
  if (!call || call.opened) return;
  if (event.type === 'content_block_stop') calls.delete(index);
  const delta = fieldsOf(event.delta);
  if (delta?.type !== 'input_json_delta') return;
  call.args = (call.args + textOf(delta.partial_json)).slice(0, mostInput);
  const path = filePathIn(call.args);
  if (!path) return;
  call.opened = true;
  call.args = '';
  emitStep(emit, { id: call.id, name: call.name, input: { file_path: path } });
}

/** The value of "file_path" at the top of a JSON object whose end is still to come. */
function filePathIn(json: string): string | undefined {
  if (!json.includes('"file_path"')) return undefined;
  const token = /"(?:[^"\\]|\\.)*"|"|[{}[\]]/gs;
  let depth = 0;
  for (let found = token.exec(json); found; found = token.exec(json)) {
    const [text] = found;
    if (text === '"') return undefined; // cut off
    if (text === '{' || text === '[') depth += 1;
    else if (text === '}' || text === ']') depth -= 1;
    else if (depth === 1 && text === '"file_path"') {
      const value = /^\s*:\s*("(?:[^"\\]|\\.)*")/s.exec(json.slice(token.lastIndex))?.[1];
      if (value) return readPath(value);
    }
  }
  return undefined;
}

function readPath(value: string): string | undefined {
  try {
    const path = textOf(JSON.parse(value));
    return path.length <= 4096 && !path.includes('\0') ? path || undefined : undefined;
  } catch {
    return undefined;
  }
}
