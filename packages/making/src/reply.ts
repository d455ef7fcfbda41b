import type { PaidBy } from '@vantora/account/paying/payer.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';

/** `answer` is a whole sentence for the person or the agent. */
export interface Refused {
  answer: string;
  need?: PayNeed;
  /** A short word for tools and reports. */
  cause?: string;
  status?: number;
  /** How the payer repeats the call after the person has acted. */
  redo?: unknown;
  /** It may have reached the service, although no answer came back. */
  unsure?: boolean;
  /** An earlier try of the same order may still arrive. */
  sentBefore?: true;
}

export type Reply<Data> = { data: Data; by?: PaidBy } | Refused;
