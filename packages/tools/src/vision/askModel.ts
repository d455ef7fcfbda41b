/*
 * Puts a question of texts and pictures to a model and returns the joined text of its replies.
 * `askModel` keeps the conversation and asks again while a reply stops at its token limit; `send`
 * passes one request to the gateway and turns the outcome into a parsed body or a thrown error. A
 * `Refusal` says why the call may not happen or what the person can do about it, and a plain
 * `Error` stands for a call that failed. Permission and abort are checked around each request, so
 * a long answer can be stopped between its parts.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';

import { type Fields, fieldsOf, listOf, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';

/** Nobody can pay, or the answer of whoever does. */
type GatewayOutcome =
  | { need: 'key' | 'vna_usage' | 'vna_plan'; skip?: string }
  | { payer: 'plan' | 'key'; response: { status: number; text: string } | 'timeout' | 'offline' };

/** The maker's way to models. It chooses who pays, tries again where that is safe, and counts the cost to the run. */
export type Gateway = (call: {
  route: string;
  feature: string;
  body: Uint8Array;
  headers: Record<string, string>;
  /** For each try. */
  timeoutMs: number;
  run: { jobId: string; project: string };
  signal: AbortSignal;
}) => Promise<GatewayOutcome>;

const block = z.discriminatedUnion('type', [
  z.object({ type: z.literal('text'), text: z.string() }),
  z.object({
    type: z.literal('image'),
    source: z.object({ type: z.literal('base64'), media_type: z.string(), data: z.string() }),
  }),
]);

/**
 * A question without blocks fails here, as it would make a user message with no content.
 */
export const visionQuestion = z.object({
  system: z.string(),
  blocks: z.array(block).min(1),
  schema: z.record(z.string(), z.unknown()).optional(),
});

interface Asking extends Pick<Parameters<Gateway>[0], 'run' | 'signal'> {
  gateway: Gateway | undefined;
  /** Why the call may not go on; null while it may. */
  forbidden: () => string | null;
  /** What the model is asked for, in the person's words. */
  reader?: { doing: string; name: string; timeoutMs: number };
}

const model = { id: 'claude-sonnet-4-5', mostTokens: 8192 };
const pictureReader = { doing: 'Reading pictures', name: 'the picture reader', timeoutMs: 120_000 };
/**
 * At 8192 tokens a reply, four replies hold one answer to 32,768 tokens.
 */
const mostReplies = 4;
const goOn = 'Your answer was cut off. Go on exactly where it stopped, without repeating anything.';
const keySentences = new Map([
  [401, 'Zentrik no longer takes this API key. Add a new one in Settings, then try again.'],
  [402, 'This Zentrik API key has no credit left. Add some, then try again.'],
  [403, 'This Zentrik API key may not use models. Add another one in Settings, then try again.'],
]);

/** What a model says about texts and pictures. An answer that stops at its length is asked to go on. */
export async function askModel({ system, blocks, schema }: z.infer<typeof visionQuestion>, asking: Asking) {
  const messages: { role: string; content: unknown }[] = [{ role: 'user', content: blocks }];
  // Without a schema this is undefined, and spreading it adds no `output_config` to the request.
  const format = schema && { output_config: { format: { type: 'json_schema', schema } } };
  let text = '';
  const told: { stop_reason: unknown; usage: unknown }[] = [];
  for (let replies = 1; ; replies++) {
    const reply = await send({ model: model.id, max_tokens: model.mostTokens, system, messages, ...format }, asking);
    const said = listOf(reply.content).reduce((whole, part) => whole + textOf(part.text), '');
    text += said;
    told.push({ stop_reason: reply.stop_reason, usage: reply.usage });
    const cut = reply.stop_reason === 'max_tokens';
    // An empty reply ends the loop as well, because there would be nothing to go on from. `cut` is
    // still true if the fourth reply stopped at the limit, which tells the caller that `text` is
    // incomplete.
    if (!cut || !said || replies === mostReplies) return { text, cut, replies: told };
    // The next request carries the whole exchange, with the partial reply as the assistant's turn,
    // so the model sees where it stopped. Parts are joined with nothing between them: "The cat"
    // and " sleeps" become "The cat sleeps".
    messages.push({ role: 'assistant', content: said }, { role: 'user', content: goOn });
  }
}

async function send(request: object, asking: Asking): Promise<Fields> {
  const { gateway, forbidden, reader = pictureReader, run, signal } = asking;
  if (!gateway) throw new Error(`${reader.doing} has no way to reach Zentrik in this build.`);
  const assertAllowed = () => {
    signal.throwIfAborted();
    const reason = forbidden();
    if (reason !== null) throw new Refusal(reason);
  };
  assertAllowed();
  const outcome = await gateway({
    route: '/v1/messages',
    feature: 'vision',
    body: Buffer.from(JSON.stringify(request)),
    timeoutMs: reader.timeoutMs,
    headers: { 'content-type': 'application/json', 'anthropic-version': '2023-06-01' },
    run,
    signal,
  });
  // Permission may have gone or the run may have been stopped while the gateway was at work; its
  // answer is then dropped.
  assertAllowed();
  if ('need' in outcome) throw new Refusal(needSentence(outcome, reader.doing));
  const { payer, response } = outcome;
  if (response === 'timeout') throw new Error(`Zentrik didn't answer ${reader.name} in time.`);
  if (response === 'offline') throw new Error(`Vantora couldn't reach Zentrik for ${reader.name}.`);
  const { status, text } = response;
  // These sentences are about the person's own key, so they apply only where the key paid. They
  // must come before the next check: a 401 for a key asks for a new key, a 401 for a plan asks for
  // a new sign-in.
  if (payer === 'key' && keySentences.has(status)) throw new Refusal(keySentences.get(status)!);
  if (status === 401) throw new Refusal('Sign in to Vantora again, then try again.');
  const body = parseObject(text);
  // A good status with a body that cannot be parsed is no answer. It goes on to the error below,
  // which then says `HTTP 200`.
  if (status < 300 && body) return body;
  // `error` may be an object with a `message` or a plain text; the status fills in where neither
  // gives words.
  const detail = textOf(fieldsOf(body?.error)?.message) || textOf(body?.error) || `HTTP ${status}`;
  throw new Error(`Zentrik refused ${reader.name}'s call: ${detail.slice(0, 300).replace(/\.$/, '')}.`);
}

function needSentence({ need, skip }: Extract<GatewayOutcome, { need: unknown }>, doing: string): string {
  if (need === 'vna_usage') return "This month's Vantora usage is used up. Add a Zentrik API key to Settings now.";
  // `skip` is looked at before a bare `key`: `{ need: 'key', skip: 'refused' }` gets the sentence
  // about the plan, `{ need: 'key' }` the last one.
  if (need === 'vna_plan' || skip === 'not_covered' || skip === 'refused')
    return `${doing} needs a Vantora plan that includes the agent, or a Zentrik API key.`;
  return `${doing} needs a Zentrik API key. Add one in Settings, then try again.`;
}
