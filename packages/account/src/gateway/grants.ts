import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createHash, randomBytes } from 'node:crypto';
import type { CallTimes } from './models/callClock.ts';
import type { PaidSend } from '../paying/paidCallRecord.ts';

/** What is written down of one paid call; see `paidCallRecord`. */
interface CallRecord {
  reason: string;
  sends: PaidSend[];
  unconfirmed: (sends: PaidSend[]) => Promise<void>;
  clear: () => Promise<void>;
}

/** For whom a program asks that reaches the maker's services through this app. */
export interface Caller {
  project: Folder;
  /** The request that it works on, by a name that it keeps after a break. Nothing: that has ended, and nothing is paid. */
  order: () => string | undefined;
  /** Why nothing is made for it, in a sentence. */
  forbidden?: () => string | undefined;
  /** Does the work, and has the person asked before it pays where that is due. */
  allowed: <Result>(action: string, work: () => Promise<Result>) => Promise<Result>;
  /** Nobody pays for what it wants. */
  lacks?: (need: PayNeed) => void;
  /** It is the app's own agent, and reaches a model. Answers the end of a call: so long its silence is no hang. */
  serving?: () => () => void;
  /** How long a model took, call by call. */
  timed?: (call: CallTimes) => void;
  /** The model's service will not see a picture of its conversation. */
  pictureRefused?: () => void;
  /** It renders a film in the cloud, and reaches nothing else. `recordOf`: of an order that is about to leave. */
  renders?: {
    recordOf: (order: Record<string, unknown>) => Promise<CallRecord>;
    accepted: (data: unknown) => Promise<void>;
  };
}

/** The programs that may ask in the person's name. Each holds a token of its own, and never a proof of the person's. */
export function createGrants() {
  const callers = new Map<string, Caller>();
  const nameOf = (token: string) => createHash('sha256').update(token).digest('hex');
  return {
    issue(caller: Caller): { token: string; release: () => void } {
      const token = randomBytes(24).toString('base64url');
      callers.set(nameOf(token), caller);
      return { token, release: () => void callers.delete(nameOf(token)) };
    },
    /** Who brings this token, as an API key or as a bearer. */
    callerOf({ headers }: Pick<Request, 'headers'>): Caller | undefined {
      const token = headers.get('x-api-key') ?? /^Bearer (.+)$/.exec(headers.get('authorization') ?? '')?.[1];
      return token === undefined ? undefined : callers.get(nameOf(token));
    },
  };
}
