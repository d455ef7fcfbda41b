import { call } from '../entry.ts';

export const notificationsBridge = {
  'notifications:answer': call<() => unknown>(),
  'notifications:openSettings': call<() => void>(),
  'notifications:test': call<() => 'shown' | 'refused' | null>(),
  'notifications:turnOn': call<() => unknown>(),
};
