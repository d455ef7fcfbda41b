import { call } from '../entry.ts';

export const backendBridge = {
  'backend:get': call<() => { running: unknown; chosen: unknown; devAvailable: unknown } | null>(),
  'backend:set': call<(choice: 'prod' | 'dev') => unknown>(),
};
