/*
 * Turns tool calls and their results into the events of a run, joined by the call's id. A call is
 * first announced as 'tool'; then Bash becomes a 'command' and anything else goes through
 * `emitStep`, which may drop it. The result comes later through `emitToolResult`, which sees no
 * tool name and so reads the outcome from the text and the error flag.
 */
import { callWords, computerAction } from '@vantora/studio-contracts/runs/computerWords.ts';

import { hiddenTools, targetFields } from '../toolWords.data.ts';
import { type Emit, type Fields, listOf, textOf } from './parser.ts';

/** A tool call in Claude's words, which every engine's calls are brought into. */
export interface ToolUse {
  id: string;
  name: string;
  input: Fields;
}

export function emitToolUse(emit: Emit, { id, name, input }: ToolUse): void {
  emit({ type: 'tool', callId: id, name });
  if (name === 'Bash') {
    const description = textOf(input.description);
    emit({ type: 'command', id, command: textOf(input.command), ...(description && { description }) });
  } else {
    emitStep(emit, { id, name, input });
  }
}

export function emitStep(emit: Emit, { id, name, input }: ToolUse): void {
  // `emitToolUse` has already sent its 'tool' event by now, so a hidden call still leaves that
  // one.
  if (!id || hiddenTools.has(name)) return;
  const file = textOf(input.file_path) || textOf(input.notebook_path);
  const action = computerAction(name);
  emit({
    type: 'step',
    id,
    name,
    target: action ? callWords(action, input).what : targetOf(input),
    ...(file && { file }),
  });
}

/**
 * A pattern `foo` with the path `src` gives `"foo" in src`; without a pattern the order of
 * `targetFields` decides, and the first text that is not empty wins.
 */
function targetOf(input: Fields): string {
  const pattern = textOf(input.pattern);
  const path = textOf(input.path);
  if (pattern) return `"${pattern}"${path && ` in ${path}`}`;
  return targetFields.map((field) => textOf(input[field])).find(Boolean) ?? '';
}

/** The words by which Claude Code tells its model that a call was not allowed. */
const refusal = /^(?:Permission (?:to|for) .*(?:denied|not been granted)|The user doesn't want to (?:proceed|take))/i;

export function emitToolResult(emit: Emit, id: string, content: unknown, isError: boolean): void {
  const text =
    typeof content === 'string'
      ? content
      : listOf(content)
          .map((part) => textOf(part.text))
          .join('');
  // Only an error counts as a refusal: output of a successful command may begin with the same
  // words.
  if (isError && refusal.test(text)) return emit({ type: 'blocked', id, name: '' });
  // "Exit code 2", a line break and "no such file" give exitCode 2 and the output "no such file";
  // other text stays whole, without an exitCode.
  const exit = /^Exit code (\d+)(?:\r?\n)?([\s\S]*)$/.exec(text);
  emit({
    type: 'command-end',
    id,
    failed: isError,
    output: exit ? exit[2]! : text,
    ...(exit && { exitCode: Number(exit[1]) }),
  });
}
