import { call } from '../entry.ts';

export const presentersBridge = {
  'presenters:list': call<(cursor: unknown) => { at: 'ready'; value: unknown; need?: unknown; message: unknown }>({
    tab: true,
  }),
  'presenters:picture': call<(groupId: string) => unknown>({ tab: true }),
};
