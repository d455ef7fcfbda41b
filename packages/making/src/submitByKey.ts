import { type PaidCallRecord, paidCallRecord, type SavedResult } from '@vantora/account/paying/paidCallRecord.ts';
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { type Data, postJson, type PostOptions, readAnswer } from './postJson.ts';
import { offlineWords } from './refusalWords.ts';
import type { Refused } from './reply.ts';

export interface Order extends Pick<PostOptions, 'by' | 'feature' | 'pausesMs' | 'signal' | 'timeoutMs'> {
  payer: Payer;
  route: string;
  /** Made when it is sent. Without it nothing is ordered: only what was ordered before is found again. */
  body?: () => Promise<object>;
}

/** An order that the service has taken, or one whose files are here already. */
export type Submitted = { record: PaidCallRecord } & (
  | { saved: SavedResult[] }
  | { id: string; by: PaidBy | undefined }
);

const neverSent = 'This was never sent, and nothing was charged. Make it again.';
const damaged: Refused = {
  answer:
    'The record of this order is damaged, so it may be paid already. Look at your usage before you make it again.',
  cause: 'damaged_record',
};
const elsewhere: Refused = {
  answer: 'This was ordered from a different account or API key. Restore it, then try again.',
  cause: 'elsewhere',
};

/** A request whose sender is gone can still arrive for so long. */
const onItsWayMs = 10 * 60_000;

/**
 * Orders a thing once, however often it is called with the same `callKey`, also after the app was killed at any moment:
 * what leaves is written down before. Of two who order at once, one sends; the other goes on with that order.
 */
export async function submitByKey(project: Folder, callKey: string, order: Order): Promise<Submitted | Refused> {
  const { body, payer, route, ...how } = order;
  const record = await paidCallRecord(project, callKey);
  if (record.reason === 'saved') return { record, saved: record.saved };
  if (record.reason === 'unsaved' && record.zentrikId) return { record, id: record.zentrikId, by: record.by };
  if (record.reason !== '' && !record.sends.length) return damaged;

  for (const { by, key } of record.sends.toReversed()) {
    const found = await findByKey(payer, route, key, by, how.signal);
    if (found === 'elsewhere') return elsewhere;
    if (found === 'unknown') return { answer: offlineWords, unsure: true };
    if (found === 'none') continue;
    await record.unsaved(found.id, by);
    return { record, id: found.id, by };
  }
  if (!body) return { answer: neverSent, cause: 'never_sent' };

  const sends = record.sends.filter(({ at }) => Math.abs(Date.now() - at) < onItsWayMs);
  const last = sends.at(-1);
  let isTaken = false;
  const reply = await postJson(route, await body(), {
    ...how,
    payer,
    key: last?.key ?? randomUUID(),
    ...(last && { by: last.by }),
    async switched(key, by) {
      if (sends.at(-1)?.key === key) return;
      sends.push({ key, by, at: Date.now() });
      if (record.exists || sends.length > 1) return record.unconfirmed(sends);
      isTaken = !(await record.claim(sends));
      if (isTaken) throw new Error('Somebody else has just ordered this.');
    },
  });
  if (isTaken) return submitByKey(project, callKey, order);
  if ('answer' in reply) {
    // A clear no: the next try is a new order. To an order that was sent before it is none: the first may still arrive.
    if (!reply.unsure && reply.cause !== 'busy' && !last) await record.clear();
    return last ? { ...reply, sentBefore: true } : reply;
  }
  const id = idOf(reply.data);
  if (!id)
    return { answer: 'Zentrik’s answer named no order. Look at your usage before you make it again.', unsure: true };
  await record.unsaved(id, reply.by);
  return { record, id, by: reply.by };
}

/** As records of paid calls keep it; files are named after it too. */
const orderId = /^[a-z\d]{1,128}$/i;
const idOf = ({
  avatar_group: group,
  brand_kit_id: brand,
  id,
  lipsync_id: lips,
  request_id: request,
  video_id: video,
  voice_id: voice,
}: Data) =>
  [video, (group as Data | undefined)?.id, lips, brand, id, voice, request].find(
    (one) => typeof one === 'string' && orderId.test(one),
  ) as string | undefined;

/** `none`: the service has not heard of it. `unknown`: that cannot be said just now. `elsewhere`: who paid is not here. */
async function findByKey(payer: Payer, route: string, key: string, by: PaidBy, signal?: AbortSignal) {
  const path = `${route}/by-key/${encodeURIComponent(key)}`;
  try {
    const response = await payer.read({ path, by, ...(signal && { signal }) });
    if (!response) return 'elsewhere';
    const { data } = await readAnswer(response);
    if (response.status === 404) return 'none';
    const id = response.ok && data && idOf(data);
    return id ? { id } : 'unknown';
  } catch {
    signal?.throwIfAborted();
    return 'unknown';
  }
}
