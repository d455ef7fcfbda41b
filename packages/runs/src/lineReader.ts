/*
 * Turns a line of an agent's output into events and, where there are any, a result, facts or an
 * answer to write back. Questions, approvals, refusals and ended questions are sought first, and
 * the first that fits ends the reading; only other lines reach the parser. The parser is made once
 * per reader, so what it remembers carries over from line to line.
 */
import type { RunEvent, TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';

import { createCodexServerParser } from '@vantora/agents/codex/serverParser.ts';
import { createPlainParser } from '@vantora/agents/customEngine.ts';
import { isEngine, isSessionId } from '@vantora/agents/engines.ts';
import { fieldsOf, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { parsers } from '@vantora/agents/parsers/parserOf.ts';
import { type RunFacts, factsOfLine } from '@vantora/agents/parsers/runFacts.ts';
import { sessionIdOf } from '@vantora/agents/parsers/sessionIdOf.ts';
import { approvedCall, claudeQuestion, codexQuestion, listedQuestions, refusedCall } from './questions.ts';

export interface ReadLine {
  events: RunEvent[];
  result?: TurnResult;
  session?: string;
  facts?: RunFacts;
  /** Questions that the agent does not wait for. */
  later?: ReturnType<typeof listedQuestions>;
  /** To be written to the agent at once. */
  answer?: object;
}

interface ReaderParts {
  asServer?: boolean;
  /** The app's own tools, as the launcher of a harness names them. */
  hostTools?: () => readonly string[];
}

/** Reads all that a line of an agent's output can mean: events, questions, the conversation's id, the end of the turn. */
export function createLineReader(engine: string, { asServer, hostTools }: ReaderParts = {}) {
  // `asServer` wins over the engine's name; an engine that is not built in gets the plain parser.
  const parse = (asServer ? createCodexServerParser : isEngine(engine) ? parsers[engine] : createPlainParser)();

  return (text: string): ReadLine => {
    // Where the parser has a `whole`, its answer replaces the line, and undefined ends the reading
    // without events.
    const whole = parse.whole ? parse.whole(text) : text;
    if (whole === undefined) return { events: [] };
    // Text that is no object becomes one without fields, so the checks below find nothing in it,
    // while the parser still gets the text itself.
    const line = parseObject(whole) ?? {};
    const ask = claudeQuestion(line) ?? codexQuestion(line);
    if (ask) return { events: [{ type: 'ask', ask }] };
    const approval = approvedCall(line, hostTools?.() ?? []);
    if (approval) return { events: [], answer: approval };
    const refused = refusedCall(line);
    if (refused) {
      const { id, name, answer } = refused;
      // Without an id there is no event to show, but the agent still gets its answer.
      return { events: id ? [{ type: 'blocked', id, name }] : [], answer };
    }
    if (line.type === 'control_cancel_request') {
      return { events: [{ type: 'ask-end', requestId: textOf(line.request_id) }] };
    }
    const params = fieldsOf(line.params);
    if (line.method === 'serverRequest/resolved') {
      // Not turned into text as above, since this id may be a number.
      return { events: [{ type: 'ask-end', requestId: params?.requestId as string | number }] };
    }
    const events: RunEvent[] = [];
    const result = parse(whole, (event) => events.push(event));
    const session = sessionIdOf(engine, line);
    const later = line.method === 'item/completed' && listedQuestions(fieldsOf(params?.item) ?? {});
    return {
      events,
      facts: factsOfLine(engine, line),
      ...(result && { result }),
      ...(isSessionId(session) && { session }),
      ...(later && { later }),
    };
  };
}
