import { event, send } from '../entry.ts';

export const scriptBridge = {
  'script:suggest': event<{ id: string; project: unknown; suggestions: unknown }>({ tab: true }),
  'script:suggested': send<(details: unknown, withinS: unknown) => void>({ tab: true }),
};
