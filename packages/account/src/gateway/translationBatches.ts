import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { z } from 'zod';
import type { PaidBy, Payer } from '../paying/payer.ts';
import { type GatewayAnswer, type GatewayRequest, jsonOf } from './gatewayRequest.ts';

/** The service makes so many languages of a video in one order. */
const mostLanguages = 5;

const wish = z.looseObject({ output_languages: z.array(z.string()), audio: z.undefined().optional() });
const made = z.object({ data: z.object({ video_translation_ids: z.array(z.string()) }) });

interface BatchParts {
  payer: Payer;
  send: (one: GatewayRequest, by?: PaidBy) => Promise<GatewayAnswer>;
  /** Whether an order of this idempotency key has left before. */
  wasSent: (key: string) => Promise<boolean>;
}

/**
 * Orders a video in many languages as several, where the plan pays for all of them, and answers as if it was one. Each has
 * a key of its own that is the same at the next try.
 */
export async function inBatches(asked: GatewayRequest, { payer, send, wasSent }: BatchParts): Promise<GatewayAnswer> {
  const { data: given } = wish.safeParse(jsonOf(asked.body));
  if (!given || given.output_languages.length <= mostLanguages) return send(asked);
  const { output_languages: languages, ...others } = given;
  const order = asked.headers.get('idempotency-key') ?? JSON.stringify(others);
  const keyOf = (owner: string, from: number) => {
    const batch = languages.slice(from, from + mostLanguages);
    return contentHash(JSON.stringify([owner, asked.path, order, from, batch])).slice(0, 32);
  };
  const plan = (await payer.present()).find((one) => one.payer === 'plan');
  const choice = await payer.choose({ route: asked.path, body: undefined, headers: {} });
  const isOnPlan = 'by' in choice && choice.by.payer === 'plan';
  // The first of them may have taken what was left: they are not paid for again elsewhere.
  if (!plan || !(isOnPlan || (await wasSent(keyOf(plan.owner, 0))))) return send(asked);

  const by = plan;
  const ids: string[] = [];
  let first: Response | undefined;
  for (let from = 0; from < languages.length; from += mostLanguages) {
    const batch = languages.slice(from, from + mostLanguages);
    const headers = new Headers(asked.headers);
    headers.set('idempotency-key', keyOf(by.owner, from));
    const body = Buffer.from(JSON.stringify({ ...others, output_languages: batch }));
    const { answer } = await send({ ...asked, headers, body }, by);
    const told = jsonOf(new Uint8Array(await answer.clone().arrayBuffer()));
    const read = made.safeParse(told);
    if (!answer.ok || !read.success)
      return from ? { answer: partly(answer, told, { ids, from, languages }), by } : { answer, by };
    ids.push(...read.data.data.video_translation_ids);
    first ??= answer;
  }
  return { by, answer: Response.json({ data: { video_translation_ids: ids } }, first!) };
}

function partly(
  { status }: Response,
  told: Record<string, unknown> | undefined,
  { from, ids, languages }: { from: number; ids: string[]; languages: string[] },
): Response {
  const error = (told?.error as object | undefined) ?? { message: `Zentrik answered ${status}.` };
  const split = { made: { languages: languages.slice(0, from), ids }, remaining: languages.slice(from) };
  return Response.json({ ...told, error: { ...error, ...split } }, { status: status < 400 ? 502 : status });
}
