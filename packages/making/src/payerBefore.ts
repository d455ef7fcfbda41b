import { paidCallRecord } from '@vantora/account/paying/paidCallRecord.ts';
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

/**
 * For what belongs to whoever pays for it, and so has a call key for each: who was asked to pay for it before, also when
 * another would pay now. The order itself may have used up what they had left.
 */
export async function payerBefore(
  records: Folder,
  payer: Payer,
  keyFor: (by: PaidBy) => string,
): Promise<PaidBy | undefined> {
  for (const by of await payer.present()) if ((await paidCallRecord(records, keyFor(by))).reason !== '') return by;
  return undefined;
}
