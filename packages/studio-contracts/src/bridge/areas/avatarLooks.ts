import { call } from '../entry.ts';

export const avatarLooksBridge = {
  'avatarLooks:list': call<(avatarId: string) => { at: 'ready'; value: unknown; message: unknown }>({ tab: true }),
  'avatarLooks:picture': call<(lookId: string) => unknown>({ tab: true }),
};
