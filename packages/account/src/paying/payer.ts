import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Response } from 'undici';
import { createHash } from 'node:crypto';
import { z } from 'zod';
import type { HostKey } from '../access.ts';

/**
 * Who has paid. It is written beside jobs and into projects, which travel: so no name of the account and no key, but their
 * hashes. `skip`: why the plan did not pay.
 */
export const paidBy = z.discriminatedUnion('payer', [
  z.object({ payer: z.literal('plan'), owner: z.string() }),
  z.object({ payer: z.literal('key'), keyHash: z.string(), skip: z.string().optional() }),
]);
export type PaidBy = z.infer<typeof paidBy>;

/** For the `owner` of the signed-in access, and for a saved key. */
export const hashOf = (secret: string): string => createHash('sha256').update(secret).digest('hex').slice(0, 32);

export const isSamePayer = (one: PaidBy, other: PaidBy): boolean =>
  one.payer === 'plan'
    ? other.payer === 'plan' && other.owner === one.owner
    : other.payer === 'key' && other.keyHash === one.keyHash;

export interface PaidRequest {
  route: string;
  /** Which of the services it goes to; the one for media unless said. */
  api?: HostKey;
  /** Sent as JSON; bytes go as they are, with a "content-type" among the headers. */
  body: unknown;
  /** With the "idempotency-key": under one key the service makes and charges one thing. */
  headers: Record<string, string>;
  /** What is bought, where the route alone does not tell. */
  feature?: string | string[];
  signal?: AbortSignal;
  /** Who was asked at an earlier try of the same key. Nobody else pays for it: else it could be charged twice. */
  by?: PaidBy;
  timeoutMs?: number;
  /** One of many small ones: what is known of the plan still holds after it. */
  isSmall?: boolean;
  /**
   * Told before each request leaves, under which key and from whom. Write it down: whoever dies between here and the answer
   * finds it again only so. The key is a new one when the plan has refused and the person's own key pays instead.
   */
  switched?: (key: string, by: PaidBy) => Promise<void>;
}

/** Nobody pays for it yet. `skip`: why the plan does not; `why`: what the service said. */
interface Unpaid {
  need: PayNeed;
  skip?: string;
  why?: string;
  redo?: unknown;
}

export interface Payer {
  /** Who would pay for it now. */
  choose(request: PaidRequest): Promise<{ by: PaidBy } | Unpaid>;
  /** Whoever is here, whether they could pay now or not. */
  present(): Promise<PaidBy[]>;
  /** Fails with `PayerChanged` when `by` cannot be kept, and with the request's failure when no answer came. */
  send(request: PaidRequest): Promise<{ response: Response; by: PaidBy } | Unpaid>;
  /**
   * What costs nothing. With the payer that made a job, and nothing when that account or key is not here any more; else as
   * whoever is here, the plan's account `first` unless said.
   */
  read(request: {
    path: string;
    by?: PaidBy;
    first?: PaidBy['payer'];
    method?: string;
    body?: unknown;
    headers?: Record<string, string>;
    signal?: AbortSignal;
    timeoutMs?: number;
  }): Promise<Response | undefined>;
}

/** Nothing was sent: it would have been paid from elsewhere than before. */
export class PayerChanged extends Refusal {
  constructor() {
    super('The account or API key changed since this was first sent. Restore it, then try again.');
  }
}
