/*
 * Plays a language model that keeps conversations between calls. A call may name an earlier one as
 * its base and send only the new messages; the two are joined, checked for a refused picture, paid
 * for and held under a new id, which goes out in a header. The reply then streams word by word. A
 * second route makes up a film title and does not go through the purchase.
 */
import { featuresHeader, heldHeader } from '@vantora/account/gateway/models/heldCalls.ts';
import { modelApis, picturesOf } from '@vantora/account/gateway/models/modelApis.ts';
import { streamSSE } from 'hono/streaming';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';
import type { House } from '../house.ts';

const priceUsd = 0.01;
const wordMs = 20;
/** The data of a picture that it will not see. */
const refusedPicture = 'cmVmdXNlZA==';

interface Call {
  base?: string;
  messages: unknown[];
}

/** The model of the app's own agent. It counts the messages, word by word; it holds what it was asked, to be gone on with. */
export function install(house: House): void {
  const held = new Map<string, Call & { accountId: string }>();
  /** Names films, free of charge. */
  house.app.post('/v1/vantora/words/v1/messages', async (context) => {
    house.account(context);
    const { messages } = await context.req.json<{ messages: { content: string }[] }>();
    // The sort is stable, so the first of several longest words wins.
    const [longest = 'Film'] = messages[0]!.content.match(/\w+/g)!.toSorted((one, other) => other.length - one.length);
    return context.json({ content: [{ type: 'text', text: `The ${longest} Film` }] });
  });
  house.app.post('/v1/agent/messages', async (context) => {
    const bytes = Buffer.from(await context.req.arrayBuffer());
    const isPacked = context.req.header('content-encoding') === 'gzip';
    const { base, ...asked } = JSON.parse(String(isPacked ? gunzipSync(bytes) : bytes)) as Call;
    const accountId = house.buyer(context);
    const before = held.get(base ?? '');
    // No base starts a new conversation. One that is unknown or belongs to another account gets a
    // 410.
    if (base && before?.accountId !== accountId) return context.json({ error: { code: 'call_not_held' } }, 410);
    // Newly sent fields replace the held ones, but messages are appended. With 3 held and 2 sent,
    // the reply speaks of 5 messages, 2 of them now.
    const call = { ...before, ...asked, accountId, messages: [...(before?.messages ?? []), ...asked.messages] };
    const refused = [...picturesOf(modelApis.messages, call)].find(({ data }) => data === refusedPicture);
    // This returns before the purchase and before the call is held, so a refused call cannot serve
    // as a base.
    if (refused) {
      const error = { code: 'image_refused', param: refused.at, message: 'This picture cannot be read.' };
      return context.json({ error }, 400);
    }
    const { id, text } = await house.buy(context, priceUsd, () => ({
      id: randomUUID(),
      text: `I have read ${call.messages.length} messages, ${asked.messages.length} of them now.`,
    }));
    // The earlier call stays held under its own id, so several calls can go on from the same one.
    // Headers must be set before the stream begins.
    held.set(id, call);
    context.header(featuresHeader, 'base, gzip');
    context.header(heldHeader, id);
    return streamSSE(context, async (stream) => {
      for (const word of text.match(/\S+\s*/g)!) {
        const delta = { type: 'text_delta', text: word };
        await stream.writeSSE({ event: 'content_block_delta', data: JSON.stringify({ delta }) });
        await wait(wordMs);
      }
      await stream.writeSSE({ event: 'message_stop', data: '{}' });
    });
  });
}
