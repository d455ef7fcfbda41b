/*
 * Builds up turns and their steps as the transcript is read. One closure holds the turns, plus
 * maps of tool calls and model calls by id, so later records can complete steps that were placed
 * earlier. A tool call must therefore be registered before its result or context arrives. New
 * steps go to the latest turn, whose end moves forward with them.
 */
import type {
  ContextPiece,
  ModelStep,
  ModelUsage,
  SessionStep,
  SessionTurn,
  ToolStep,
} from '@vantora/studio-contracts/runs/sessionView.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { contentText, cutText, partsOf, timeOf } from './pieces.ts';
import { shapeOf } from './promptParts.ts';

/** What was sent with each request, where the agent has recorded it. */
function requestsOf(records: readonly Fields[]): Map<unknown, ModelStep['sent']> {
  const shapes = new Map<unknown, Omit<NonNullable<ModelStep['sent']>, 'start'>>();
  for (const record of records.filter(({ type }) => type === 'api-request-shape')) {
    const { system, tools } = shapeOf(record);
    // No tools count as 0 characters, since an empty list as JSON would count as 2.
    const toolChars = tools.length ? JSON.stringify(tools).length : 0;
    shapes.set(record.shapeHash, { systemChars: system.join('').length, toolChars, toolCount: tools.length });
  }
  // Requests whose shape was not recorded are left out, which is what makes the non-null assertion
  // below hold.
  const requests = records.filter(({ type, shapeHash }) => type === 'api-request' && shapes.has(shapeHash));
  return new Map(requests.map((record) => [record.id, { start: timeOf(record), ...shapes.get(record.shapeHash)! }]));
}

function usageOf(given: unknown): ModelUsage {
  const usage = fieldsOf(given) ?? {};
  const count = (value: unknown) => numberOf(value) ?? 0;
  return {
    input: count(usage.input_tokens),
    output: count(usage.output_tokens),
    cacheRead: count(usage.cache_read_input_tokens),
    cacheWrite: count(usage.cache_creation_input_tokens),
    cacheWrite1h: count(fieldsOf(usage.cache_creation)?.ephemeral_1h_input_tokens),
    geo: textOf(usage.inference_geo) || null,
    speed: textOf(usage.speed) || null,
  };
}

/** Lays out what happened as turns of steps. */
export function createTurnBuilder(records: readonly Fields[], subagents: readonly string[]) {
  const requests = requestsOf(records);
  const turns: SessionTurn[] = [];
  const tools = new Map<unknown, ToolStep>();
  const calls = new Map<string, ModelStep>();

  function begin(start: Epoch, typed: string, pieces: ContextPiece[]): SessionTurn {
    turns.push({ index: turns.length, start, end: start, typed, pieces, steps: [] });
    return turns.at(-1)!;
  }
  function turnAt(time: Epoch): SessionTurn {
    // Steps that come before anything was typed get a turn with empty text.
    const turn = turns.at(-1) ?? begin(time, '', []);
    // The maximum keeps the end from moving back when a record carries an older time or none.
    turn.end = Math.max(turn.end, time);
    return turn;
  }
  const add = (step: SessionStep, time: Epoch) => void turnAt(time).steps.push(step);

  /** One answer of the model is written as a record for each of its parts. */
  function modelCall(record: Fields) {
    const [message, time] = [fieldsOf(record.message) ?? {}, timeOf(record)];
    const id = textOf(message.id) || textOf(record.uuid) || `call-${calls.size}`;
    // Requests are matched by the record's request id first, then by the id of the answer.
    const sent = requests.get(record.requestId) ?? requests.get(id);
    const empty = { thinking: '', text: '', usage: usageOf(undefined), ...(sent && { sent }) };
    const call: ModelStep = calls.get(id) ?? { at: 'model', id, time, model: textOf(message.model), ...empty };
    // A further part of a known answer extends the turn but adds no second step. Time and model
    // stay those of the first part.
    if (calls.has(id)) turnAt(time);
    else add(call, time);
    calls.set(id, call);
    // Later usage replaces the earlier figures. Adding them up would count tokens again where
    // parts repeat the same usage.
    if (message.usage) call.usage = usageOf(message.usage);
    // Once the text has reached the limit, further parts change nothing: the cut falls at the same
    // place again.
    const joined = (before: string, more: string[]) => cutText([before, ...more].filter(Boolean).join('\n'));
    const texts = (type: string) => partsOf(record, type).map((part) => textOf(part[type]));
    call.thinking = joined(call.thinking, texts('thinking'));
    // Content may be a plain string or a list of parts, and both forms are read here.
    call.text = joined(call.text, [textOf(message.content), ...texts('text')]);
    for (const { id: callId, name, input } of partsOf(record, 'tool_use')) {
      const made = { id: textOf(callId), name: textOf(name), input, start: time };
      tools.set(callId, { at: 'tool', ...made, context: [], rewrites: [] });
      add(tools.get(callId)!, time);
    }
  }

  function toolResult({ tool_use_id: id, content, is_error: isError }: Fields, record: Fields) {
    // The call may belong to an earlier turn. Its step is completed where it stands, while the end
    // time is applied to the latest turn. A result without a known call is ignored.
    const step = tools.get(id);
    if (!step) return;
    const [text, helper] = [contentText(content), textOf(fieldsOf(record.toolUseResult)?.agentId)];
    step.end = timeOf(record);
    step.result = { text: cutText(text), chars: text.length, isError: isError === true };
    // Linked only if the helper is among the listed subagents, so the view does not point to one
    // it does not list.
    if (subagents.includes(helper)) step.subagent = helper;
    turnAt(step.end);
  }

  /** To the call that it belongs to, else to the turn. */
  function addContext(piece: ContextPiece, tool?: unknown) {
    const step = tools.get(tool);
    if (step) step.context.push(piece);
    else add({ at: 'context', id: piece.id, injection: piece }, piece.at);
  }

  // The map keeps the order in which answers first appeared. Answers without a model name are
  // passed over.
  const lastModel = () => [...calls.values()].findLast(({ model }) => model)?.model ?? '';
  return { turns, tools, begin, add, addContext, modelCall, toolResult, lastModel };
}

export type TurnBuilder = ReturnType<typeof createTurnBuilder>;
