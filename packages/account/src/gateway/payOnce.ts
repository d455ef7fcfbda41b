import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { paidCallRecord } from '../paying/paidCallRecord.ts';
import type { PaidBy, Payer } from '../paying/payer.ts';
import { handBack, lacking, refuse } from './answers.ts';
import { answerMs, type GatewayAnswer, type GatewayRequest, jsonOf, pick } from './gatewayRequest.ts';
import type { Caller } from './grants.ts';

/** The service knows an idempotency key for so long. */
const keptMs = 24 * 60 * 60_000;
/** They say nothing on whether the request was taken. */
const busy = new Set([408, 409, 425, 429]);

export interface Bought extends GatewayAnswer {
  /** What the service said of it. */
  data?: unknown;
  /** Asked for again it is another order. */
  forget?: () => Promise<void>;
}

const callKeyOf = (caller: Caller, path: string, order: string) =>
  JSON.stringify(['gateway', caller.order(), path, order]);

/** An order of this idempotency key has left before. */
export const wasSent = async (caller: Caller, path: string, order: string): Promise<boolean> =>
  (await paidCallRecord(caller.project, callKeyOf(caller, path, order))).sends.length > 0;

/**
 * Sends what costs. What is asked for twice in one request is one order, whatever broke on the way, also the app: who
 * wants another gives it another idempotency key.
 */
export async function payOnce(
  payer: Payer,
  caller: Caller,
  { body, headers, path, signal }: GatewayRequest,
  pinned?: PaidBy,
): Promise<Bought> {
  const given = headers.get('idempotency-key');
  const callKey = callKeyOf(caller, path, given ?? contentHash(body));
  // Scripts number their orders: "2" of another request is another thing to the service, too.
  const wire = given && !caller.renders ? contentHash(callKey).slice(0, 32) : given;
  return withFileLock(join(caller.project, contentHash(callKey)), async () => {
    const { recordOf = () => paidCallRecord(caller.project, callKey) } = caller.renders ?? {};
    const record = await recordOf(jsonOf(body) ?? {});
    if (record.reason === 'damaged')
      return { answer: refuse(409, 'damaged_record', 'The record of this order is damaged: it may be paid already.') };
    const sends = [...record.sends];
    const last = sends.findLast(({ at }) => Math.abs(Date.now() - at) < keptMs);
    const by = last?.by ?? pinned;
    const sent = await payer.send({
      ...{ route: path, body, signal, timeoutMs: answerMs, ...(by && { by }) },
      headers: {
        ...pick(headers, ['accept', 'content-type']),
        'x-zentrik-client-source': 'vantora-desktop',
        'idempotency-key': last?.key ?? wire ?? randomUUID(),
      },
      async switched(key, from) {
        if (sends.at(-1)?.key === key) return;
        sends.push({ key, by: from, at: Date.now() });
        await record.unconfirmed(sends);
      },
    });
    if ('need' in sent) {
      if (!last) await record.clear();
      return { answer: lacking(caller, sent.need) };
    }
    const { status } = sent.response;
    const answer = await handBack(caller, sent.response, sent.by);
    const told = jsonOf(new Uint8Array(await answer.clone().arrayBuffer()));
    if (status < 300) await caller.renders?.accepted(told?.data);
    // A clear no, and nothing else is on its way.
    if (status >= 400 && status < 500 && !busy.has(status) && !last) await record.clear();
    return { answer, by: sent.by, ...(status < 300 && { data: told?.data, forget: record.clear }) };
  });
}
