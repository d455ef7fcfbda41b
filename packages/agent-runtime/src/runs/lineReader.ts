import type { RunEvent, TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';

import { createPlainParser } from '../agents/customEngine.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { isEngine, isSessionId } from '../agents/engines.ts';
import { type Fields, fieldsOf, parseObject, textOf } from '../agents/parsers/parser.ts';
import { parsers } from '../agents/parsers/parserOf.ts';
import { type OutputCause, claudeErrors } from './failureWords.data.ts';
import { claudeQuestion, codexQuestion, refusedCall } from './questions.ts';

export interface ReadLine {
  events: RunEvent[];
  result?: TurnResult;
  session?: string;
  /** The model that the engine really uses. */
  model?: string;
  /** What the engine itself says about why it cannot go on, and until when. */
  cause?: OutputCause;
  resetsAt?: Epoch;
  /** To be written to the agent at once. */
  answer?: object;
}

/** Where each engine names its conversation. */
function sessionOf(engine: string, line: Fields): unknown {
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
      return line.sessionId;
    default:
      return line.session_id;
  }
}

/** Seconds since 1970, in a notice of its own. */
function limitEnd(line: Fields): Epoch | undefined {
  const { resetsAt, status } = fieldsOf(line.rate_limit_info) ?? {};
  return status === 'rejected' && typeof resetsAt === 'number' ? resetsAt * 1000 : undefined;
}

/** Reads all that a line of an agent's output can mean: events, questions, the conversation's id, the end of the turn. */
export function createLineReader(engine: string) {
  const parse = isEngine(engine) ? parsers[engine]() : createPlainParser();

  return (text: string): ReadLine => {
    const whole = parse.whole ? parse.whole(text) : text;
    if (whole === undefined) return { events: [] };
    const line = parseObject(whole) ?? {};
    const ask = claudeQuestion(line) ?? codexQuestion(line);
    if (ask) return { events: [{ type: 'ask', ask }] };
    const refused = refusedCall(line);
    if (refused) {
      const { id, name, answer } = refused;
      return { events: id ? [{ type: 'blocked', id, name }] : [], answer };
    }
    if (line.type === 'control_cancel_request') {
      return { events: [{ type: 'ask-end', requestId: textOf(line.request_id) }] };
    }
    const events: RunEvent[] = [];
    const result = parse(whole, (event) => events.push(event));
    const session = sessionOf(engine, line);
    const cause = line.type === 'assistant' ? claudeErrors[textOf(line.error)] : undefined;
    const resetsAt = limitEnd(line);
    const model = line.type === 'system' && line.subtype === 'init' ? textOf(line.model) : '';
    return {
      events,
      ...(result && { result }),
      ...(isSessionId(session) && { session }),
      ...(model && { model }),
      ...(cause && { cause }),
      ...(resetsAt && { resetsAt }),
    };
  };
}
