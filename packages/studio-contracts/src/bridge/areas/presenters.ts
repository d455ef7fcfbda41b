import type { PaidAnswer } from '../../account/paidAnswer.ts';
import { call } from '../entry.ts';

export const presentersBridge = {
  /** The first page is 0. */
  'presenters:list': call<(cursor: number) => PaidAnswer<Record<string, unknown>[]> & { next?: number | null }>({
    tab: true,
  }),
  'presenters:picture': call<(groupId: string) => string | null>({ tab: true }),
};
