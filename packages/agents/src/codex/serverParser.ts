/*
 * Turns the JSON lines of a Codex server into the events the app shows, and judges when a turn is
 * over. The parser keeps two values between lines, the latest full reply and the piece of prose
 * now being spoken, so one parser must see the lines of its run in order. Deltas become prose at
 * once, while started and finished items go through readItem, which emits tool calls and their
 * ends. turnEnd and tokensOf keep nothing and can be asked about any single message; the parser
 * itself uses tokensOf for the size of the context.
 */
import { changeSteps, innerCommand } from '../parsers/codex.ts';
import {
  type Emit,
  type Fields,
  type LineParser,
  fieldsOf,
  numberOf,
  parseObject,
  retryOf,
  textOf,
} from '../parsers/parser.ts';

/**
 * A method that is not a key here gives no kind, and the parser then speaks no prose for it.
 */
const deltaKinds: Record<string, 'text' | 'thinking'> = {
  'item/agentMessage/delta': 'text',
  'item/reasoning/summaryTextDelta': 'thinking',
};

/** From this many tokens on, a service that keeps failing has more likely too much than a bad day. */
const longChatTokens = 180_000;

/**
 * The status sits one level down, under a key that varies, so the first value is taken whatever
 * its key: { someKind: { httpStatusCode: 503 } } gives 503.
 */
const statusOf = (error: Fields | undefined) =>
  numberOf(fieldsOf(Object.values(fieldsOf(error?.codexErrorInfo) ?? {})[0])?.httpStatusCode);

/** "Reconnecting... 2/5" */
function reconnecting(error: Fields | undefined) {
  const [, attempt, most] = /(\d+)\/(\d+)/.exec(textOf(error?.message)) ?? [];
  // A message without "n/m" leaves both parts undefined, so retryOf gets NaN for them.
  return retryOf(Number(attempt), Number(most), statusOf(error));
}

function tooLong(error: Fields | undefined, tokens: number): string | undefined {
  if (!error || tokens < longChatTokens) return undefined;
  // A missing status counts as 0, so the text of the error then decides. Either sign of a 5xx is
  // enough: status 503, or "unexpected status 502" in the message or its details.
  if (
    (statusOf(error) ?? 0) < 500 &&
    !/unexpected status 5\d\d/i.test(`${textOf(error.message)} ${textOf(error.additionalDetails)}`)
  ) {
    return undefined;
  }
  return `This chat is too long for its model's server (about ${Math.round(tokens / 1000)}k tokens), which keeps failing on it. Start a fresh session to keep going.`;
}

/** Whether a notification ends the turn, and with which failure. `tokens`: the size of the chat. */
export function turnEnd({ method, params }: Fields, tokens: number): { failure?: string; code?: string } | undefined {
  const facts = fieldsOf(params) ?? {};
  if (method === 'error') {
    const error = fieldsOf(facts.error);
    // While Codex still retries there is no final failure. One that is final always gets a text,
    // even when the error brings none.
    const final = facts.willRetry ? undefined : textOf(error?.message) || 'Codex could not complete this turn.';
    // tooLong goes first and ignores willRetry: a 5xx at 200,000 tokens ends the turn although
    // Codex would try again, and the same error at 20,000 does not.
    const failure = tooLong(error, tokens) ?? final;
    return failure ? { failure } : undefined;
  }
  if (method !== 'turn/completed') return undefined;
  const { error, status } = fieldsOf(facts.turn) ?? {};
  // An empty object means that the turn ended well; undefined, as above, means that it goes on.
  if (status === 'completed') return {};
  const said = tooLong(fieldsOf(error), tokens) ?? textOf(fieldsOf(error)?.message);
  // The code goes only with the fallback text, when Codex gave no reason of its own.
  return said ? { failure: said } : { failure: 'Codex stopped before completing its reply.', code: 'turn_stopped' };
}

export function tokensOf({ method, params }: Fields): { tokens?: number; window?: number } {
  if (method !== 'thread/tokenUsage/updated') return {};
  const { last, modelContextWindow } = fieldsOf(fieldsOf(params)?.tokenUsage) ?? {};
  const [tokens, window] = [numberOf(fieldsOf(last)?.totalTokens), numberOf(modelContextWindow)];
  // A zero is left out like a missing number, so the parser emits no context event for it.
  return { ...(tokens && { tokens }), ...(window && { window }) };
}

/** Codex as a server: its notifications, and the lines that its client adds (`type`). */
export function createCodexServerParser(): LineParser {
  let [reply, open] = ['', ''];

  // `starts` is true when the piece differs from the one before: pieces a, a, b give true, false,
  // true.
  function speak(kind: 'text' | 'thinking', piece: string, text: string, emit: Emit) {
    emit({ type: 'prose', kind, text, starts: piece !== open });
    open = piece;
  }

  return (line, emit) => {
    const message = parseObject(line) ?? {};
    if (message.type === 'access.limited') emit({ type: 'access-limited' });
    if (message.type === 'turn.failed') return { reply: textOf(message.message), isError: true };
    if (message.type === 'turn.completed') return { reply, isError: false };
    const { method } = message;
    const params = fieldsOf(message.params) ?? {};
    const kind = deltaKinds[textOf(method)];
    // The index of a summary is part of the piece, so parts 0 and 1 of item "r" become "r0" and
    // "r1" and each starts anew. An agent message without an index keeps its bare id, which the
    // check on completion compares with `open`.
    if (kind) speak(kind, `${textOf(params.itemId)}${numberOf(params.summaryIndex) ?? ''}`, textOf(params.delta), emit);
    if (method === 'error') emit({ type: 'chatter', ...reconnecting(fieldsOf(params.error)) });
    const size = tokensOf(message);
    if (size.tokens) emit({ type: 'context', ...size });
    const item = fieldsOf(params.item);
    const completed = method === 'item/completed';
    if (!item || (!completed && method !== 'item/started')) return undefined;
    if (item.type === 'contextCompaction' && completed) emit({ type: 'compacted' });
    if (item.type === 'agentMessage' && completed) {
      // A later message replaces an earlier one, so turn.completed hands back the last one that
      // was finished.
      reply = textOf(item.text);
      // If the deltas of this message were the last thing spoken, `open` holds its id and the full
      // text would appear twice. If no delta came, this is where the text is spoken.
      if (open !== item.id) speak('text', textOf(item.id), reply, emit);
      emit({ type: 'output', text: reply });
    }
    readItem(item, completed, emit);
    return undefined;
  };
}

const stepNames: Record<string, string> = {
  webSearch: 'WebSearch',
  imageView: 'Read',
  collabAgentToolCall: 'Task',
  dynamicToolCall: 'Tool',
};

function stepsOf(item: Fields) {
  const { id, path, query, server, tool, type } = item;
  if (type === 'fileChange') return changeSteps(item);
  // An MCP call to tool "find" of server "docs" is named mcp__docs__find, with the target
  // "docs.find" if it has no path or query. A type without a name gives no step, so readItem emits
  // nothing for it.
  const name = type === 'mcpToolCall' ? `mcp__${textOf(server)}__${textOf(tool)}` : stepNames[textOf(type)];
  const target = textOf(path) || textOf(query) || [server, tool].map(textOf).filter(Boolean).join('.');
  return name ? [{ type: 'step' as const, id: textOf(id), name, target }] : [];
}

/**
 * Runs twice for an item: on its start it emits `tool` and then the call, on completion the call
 * again with its result. A file change can give several calls, which then share one status and
 * output.
 */
function readItem(item: Fields, completed: boolean, emit: Emit): void {
  const command = innerCommand(textOf(item.command));
  const calls =
    item.type === 'commandExecution' ? [{ type: 'command' as const, id: textOf(item.id), command }] : stepsOf(item);
  const exitCode = numberOf(item.exitCode);
  const output = textOf(item.aggregatedOutput) || textOf(fieldsOf(item.error)?.message);
  for (const call of calls) {
    const { id } = call;
    const name = call.type === 'step' ? call.name : 'Bash';
    if (!completed) emit({ type: 'tool', callId: id, name });
    emit(call);
    if (!completed) continue;
    // Exit code 0 and a missing code both count as no failure, unless the status says "failed".
    const failed = item.status === 'failed' || Boolean(exitCode);
    // A declined call never ran to an end, so it gets `blocked` in place of `command-end`.
    if (item.status === 'declined') emit({ type: 'blocked', id, name });
    else emit({ type: 'command-end', id, failed, output, ...(exitCode !== undefined && { exitCode }) });
  }
}
