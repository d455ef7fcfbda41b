/*
 * Reads the line events of one agent into run events, and ends the turn at a `final` or `error`
 * line. Why a turn ended stands on an earlier `status` line, so that reason is kept until `final`
 * chooses between the agent's own text and the words of `endWords`. Two flags follow the thoughts,
 * so that pieces form one block and are not shown again when the whole comes.
 */
import { inClaudeWords } from './others.ts';
import { type Fields, type LineParser, emitWhole, fieldsOf, parseObject, textOf } from './parser.ts';
import { emitToolResult, emitToolUse } from './toolCalls.ts';
import { quorTools } from './toolNames.data.ts';

export const CUT_REPLY = "The agent's reply ran past the model's output limit.";

function endWords({ code, kind, message }: Fields): string {
  switch (kind) {
    case 'error':
      return [textOf(code), textOf(message)].filter(Boolean).join(': ') || 'The model call failed.';
    case 'max-tokens':
      return CUT_REPLY;
    case 'blocked':
      return 'The agent was blocked from going on.';
    case 'aborted':
    case 'interrupted':
      return 'Stopped.';
    default:
      return `The turn ended without finishing (${textOf(kind) || 'unknown'}).`;
  }
}

/**
 * After one of these, a whole thought is new and must be shown even if earlier ones came in
 * pieces.
 */
const stepEnds = new Set(['session', 'status', 'final', 'error']);

/** The app's own agent. Why its turn ended comes a line before its last words. */
export function createQuorParser(): LineParser {
  let thinking = false;
  /** The thoughts of this step came in pieces, and may come once more as a whole, also behind a call's early sign. */
  let streamed = false;
  let reason: Fields | undefined;

  return (line, emit) => {
    const event = parseObject(line) ?? {};
    // `wasThinking` has to be taken before the next line overwrites the flag.
    const [id, text, wasThinking] = [textOf(event.callId), textOf(event.text), thinking];
    thinking = event.type === 'thinking_delta';
    if (thinking) streamed = true;
    if (stepEnds.has(textOf(event.type))) streamed = false;
    switch (event.type) {
      case 'thinking_delta':
        emit({ type: 'prose', kind: 'thinking', text, starts: event.starts === true || !wasThinking });
        break;
      case 'thinking':
        if (!streamed) emitWhole(emit, 'thinking', text);
        break;
      case 'text':
        emitWhole(emit, 'text', text);
        break;
      case 'tool_call_cancel':
        emit({ type: 'step-cancel', id });
        break;
      case 'tool_call_start':
      case 'tool_call': {
        // False for a full `tool_call`, and spreading false adds no field.
        const early = event.type === 'tool_call_start' && ({ speculative: true } as const);
        // Input that is no object is wrapped under `input`, where `inClaudeWords` would otherwise
        // drop it.
        const call = inClaudeWords(quorTools, textOf(event.name), fieldsOf(event.input) ?? { input: event.input });
        emitToolUse((told) => emit(told.type === 'tool' ? { ...told, ...early } : told), { id, ...call });
        break;
      }
      case 'tool_result':
        emitToolResult(emit, id, event.output, event.isError === true);
        break;
      case 'session':
        // A reason left from before must not make this session's `final` a failure.
        reason = undefined;
        break;
      case 'status':
        if (event.phase === 'turn_end') reason = fieldsOf(event.reason) ?? reason;
        break;
      case 'final':
        // No known reason counts as success. With any reason but `completed`, the final text gives
        // way to the words for it.
        if (reason && reason.kind !== 'completed') return { reply: endWords(reason), isError: true };
        return { reply: text, isError: false };
      case 'error':
        return { reply: textOf(event.message), isError: true };
      default:
        // An unknown line between two pieces of thought must not split them into two blocks.
        thinking = wasThinking;
    }
    return undefined;
  };
}
