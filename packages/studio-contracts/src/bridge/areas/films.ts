import { call, event } from '../entry.ts';

export const filmsBridge = {
  'films:cancel': call<(slug: string) => unknown>({ tab: true }),
  'films:install': call<(slug: string) => unknown>({ tab: true }),
  'films:list': call<() => unknown>({ tab: true }),
  'films:progress': event<unknown>({ tab: true }),
};
