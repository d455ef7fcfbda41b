/*
 * Contracts for listing an avatar's looks and then asking for one look's picture by its id.
 */
import type { PaidAnswer } from '../../account/paidAnswer.ts';
import { call } from '../entry.ts';

/**
 * The list may come back as a refusal, told by `at`; the picture has only null.
 */
export const avatarLooksBridge = {
  'avatarLooks:list': call<(avatarId: string) => PaidAnswer<{ id: string; name: string; orientation: string }[]>>({
    tab: true,
  }),
  'avatarLooks:picture': call<(lookId: string) => string | null>({ tab: true }),
};
