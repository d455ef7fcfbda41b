import type { PaidAnswer } from '../../account/paidAnswer.ts';
import { call } from '../entry.ts';

/** Somebody who can speak a script. */
export interface Presenter {
  id: string;
  name: string;
  gender: string | null;
  /** How many looks there are of them. */
  looks?: number | undefined;
}

export const presentersBridge = {
  /** Those that the service has for everybody, the ones first that this person has had speak. The first page is 0. */
  'presenters:list': call<(cursor: number) => PaidAnswer<Presenter[]> & { next?: number | null }>({ tab: true }),
  /** As an address; null where there is none. */
  'presenters:picture': call<(groupId: string) => string | null>({ tab: true }),
};
