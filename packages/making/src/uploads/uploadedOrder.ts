import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type Brought, bringOrder, type Order, type OrderParts } from '../orders.ts';
import { payerBefore } from '../payerBefore.ts';
import { needWords } from '../postJson.ts';

interface UploadedOrder extends Omit<Order, 'body' | 'by'> {
  /** Uploads what the order is made of, for whoever pays: nobody else can have something made of it. */
  body: (by: PaidBy, key: string) => Promise<object>;
}

/** An order of files that go ahead of it: once for each payer, whatever happens in between. */
export async function bringUploaded(
  project: Folder,
  { body, key, ...order }: UploadedOrder,
  paying: Payer,
  parts: OrderParts & { between: Iterator<number, undefined> },
): Promise<Brought> {
  const keyFor = (by: PaidBy) => `${key} ${by.payer === 'plan' ? by.owner : by.keyHash}`;
  const choose = async () => paying.choose({ route: order.from.route, body: {}, headers: {} });

  async function bring(): Promise<Brought> {
    const before = await payerBefore(project, paying, keyFor);
    const chosen = before ? { by: before } : await choose();
    if ('need' in chosen) return { state: 'failed', message: chosen.why ?? needWords[chosen.need], need: chosen.need };
    const { by } = chosen;
    const own = keyFor(by);
    const brought = await bringOrder(
      project,
      { ...order, key: own, by, body: async () => body(by, own) },
      paying,
      parts,
    );
    if (brought.state !== 'failed' || !brought.need || brought.sentBefore || by.payer !== 'plan') return brought;
    // The plan has nothing left. Where there is a key, it pays for an order of its own.
    const next = await choose();
    return 'by' in next && next.by.payer === 'key' ? bring() : brought;
  }
  return bring();
}
