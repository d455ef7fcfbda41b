/*
 * Reads the JSON lines of a Codex run and turns finished items into events; commands alone are
 * also shown before they finish. Prose goes through `speak`, which joins neighbouring messages of
 * one kind into one block, while other items go to `readItem` and close that block. An agent
 * message returns its text as the reply so far, and a failed turn returns its error instead. A
 * line that is not a JSON object passes on as plain output.
 */
import { type Emit, type Fields, type LineParser, fieldsOf, listOf, numberOf, parseObject, textOf } from './parser.ts';

const proseKinds: Record<string, 'text' | 'thinking'> = {
  agent_message: 'text',
  agentMessage: 'text',
  reasoning: 'thinking',
};

/** Codex in its form for scripts. It answers after every message; the last answer of a turn counts. */
export function createCodexParser(): LineParser {
  let open: { kind: 'text' | 'thinking'; text: string } | undefined;

  function speak(kind: 'text' | 'thinking', text: string, emit: Emit) {
    const goesOn = open?.kind === kind && open.text !== '';
    // Only a block that goes on gets a break: the text Two after One is sent as a line break and
    // Two, and a text that brings its own break gets no second one.
    const broken = kind === 'thinking' ? '\n\n' : open?.text.endsWith('\n') || text.startsWith('\n') ? '' : '\n';
    if (!goesOn) emit({ type: 'prose', kind, text: '', starts: true });
    const piece = (goesOn && text ? broken : '') + text;
    open = { kind, text: (goesOn ? open!.text : '') + piece };
    if (text) emit({ type: 'prose', kind, text: piece, starts: false });
  }

  return (line, emit) => {
    const event = parseObject(line);
    if (!event) {
      emit({ type: 'output', text: line });
      return undefined;
    }
    if (event.type === 'turn.failed') {
      const text = textOf(fieldsOf(event.error)?.message) || 'Codex turn failed';
      emit({ type: 'output', text });
      return { reply: text, isError: true };
    }
    const item = fieldsOf(event.item);
    if (!item) return undefined;
    const done = event.type === 'item.completed';
    if (item.type === 'command_execution') readCommand(item, done, emit);
    if (!done) return undefined;
    const kind = proseKinds[textOf(item.type)];
    if (!kind) {
      // A finished command comes by here too, after its `command-end`, so prose after it starts a
      // new block.
      open = undefined;
      readItem(item, emit);
      return undefined;
    }
    const text = textOf(item.text);
    speak(kind, text, emit);
    if (kind === 'thinking') return undefined;
    emit({ type: 'output', text });
    return { reply: text, isError: false };
  };
}

function readCommand(item: Fields, done: boolean, emit: Emit): void {
  const id = textOf(item.id);
  const command = innerCommand(textOf(item.command));
  if (command) emit({ type: 'command', id, command });
  if (!done) return;
  const exitCode = numberOf(item.exit_code);
  // The exit code decides where there is one: 2 means failed and is passed on, 0 means success and
  // is left out. Without a code, the status decides.
  emit({
    type: 'command-end',
    id,
    failed: exitCode === undefined ? item.status === 'failed' : exitCode !== 0,
    output: textOf(item.aggregated_output),
    ...(exitCode && { exitCode }),
    ...(item.status === 'declined' && { declined: true as const }),
  });
}

/** The command itself, without the shell that it is handed to. */
export function innerCommand(command: string): string {
  // One word stands there without quotes.
  const inner = /^(?:\S*\/)?(?:ba|z)?sh -l?c (?:(['"])([\s\S]*)\1|([^\s'"]+))$/.exec(command);
  // `/bin/bash -lc 'ls -la'` gives ls -la, and `bash -lc ls` gives ls. What does not match the
  // pattern is returned unchanged.
  return inner?.[2] ?? inner?.[3] ?? command;
}

/** One item may change many files; each is a step. */
export function changeSteps(item: Fields) {
  return listOf(item.changes).map((change, index) => {
    const [file, kind] = [textOf(change.path), textOf(fieldsOf(change.kind)?.type ?? change.kind)];
    const name = kind === 'add' ? 'Write' : 'Edit';
    // Item i7 with two files gives the steps i7:0 and i7:1, so that each can be ended by itself.
    const id = `${textOf(item.id)}:${index}`;
    return { type: 'step' as const, id, name, target: file, file, changes: [{ path: file, kind }] };
  });
}

/** Files, tools and searches come as one item each, when they are over. */
function readItem(item: Fields, emit: Emit): void {
  const id = textOf(item.id);
  const type = textOf(item.type);
  // Types not handled below still leave this record of the item.
  emit({ type: 'tool', callId: id, name: type, detail: JSON.stringify(item) });
  const failed = item.status === 'failed' || Boolean(item.error);
  const end = (of: string) =>
    emit({ type: 'command-end', id: of, failed, output: textOf(fieldsOf(item.error)?.message) });
  if (type === 'file_change') {
    for (const step of changeSteps(item)) {
      emit(step);
      end(step.id);
    }
  } else if (type === 'mcp_tool_call') {
    const tool = textOf(item.tool);
    emit({ type: 'step', id, name: `mcp__${textOf(item.server)}__${tool}`, target: tool });
    end(id);
  } else if (type === 'web_search') {
    emit({ type: 'step', id, name: 'WebSearch', target: textOf(item.query) });
    end(id);
  }
}
