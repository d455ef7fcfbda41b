import { call } from '../entry.ts';

export const whatsNewBridge = {
  'whatsNew:changelog': call<() => unknown>({ tab: true }),
  'whatsNew:since': call<() => unknown>(),
};
