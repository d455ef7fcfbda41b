/*
 * Asks how notifications stand, turns them on and tests them; null is neither `shown` nor
 * `refused`.
 */
import { call } from '../entry.ts';

type Shown = 'shown' | 'refused';

export const notificationsBridge = {
  'notifications:answer': call<() => Shown | 'unasked' | 'unknown'>(),
  'notifications:turnOn': call<() => Shown | null>(),
  'notifications:test': call<() => Shown | null>(),
  'notifications:openSettings': call<() => void>(),
};
