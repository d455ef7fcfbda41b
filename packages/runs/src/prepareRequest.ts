import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { NewJob } from './jobTable.ts';

/** Adds to a request what another concern knows of it, such as its brand kit; a `Refusal` keeps it from being sent. */
export type RequestStep = (request: Readonly<NewJob>) => Promise<Partial<NewJob> | undefined>;

/** Each step sees what the earlier ones added. What they fetched for one account is never sent under another. */
export async function prepareRequest(
  asked: NewJob,
  steps: readonly RequestStep[],
  signInNow: () => unknown,
): Promise<NewJob> {
  const signIn = signInNow();
  let request = asked;
  for (const step of steps) {
    request = { ...request, ...(await step(request)) };
    if (signInNow() !== signIn) throw new Refusal('The account changed while this was being prepared. Send it again.');
  }
  return request;
}
