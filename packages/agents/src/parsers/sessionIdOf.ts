/*
 * Finds the conversation id in one parsed output line, by engine. The value comes back unchecked,
 * as `unknown`, and undefined where a line has none; an engine without a case falls to
 * `session_id`.
 */
import { type Fields, fieldsOf } from './parser.ts';

/** Where each engine names its conversation. */
export function sessionIdOf(engine: string, line: Fields): unknown {
  switch (engine) {
    case 'codex':
      return line.type === 'thread.started' ? line.thread_id : undefined;
    case 'agy':
      return line.conversation_id ?? fieldsOf(line.step_update)?.conversation_id;
    case 'opencode':
      return line.sessionID;
    case 'copilot':
      return line.type === 'result' ? line.sessionId : undefined;
    case 'hermes':
      return line.type === 'result' ? line.session_id : undefined;
    case 'openclaw':
    case 'quor':
      return line.sessionId;
    default:
      return line.session_id;
  }
}
