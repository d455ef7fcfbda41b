import { call, event } from '../entry.ts';

export const updateBridge = {
  'update:auto': call<() => unknown>(),
  'update:builds': call<() => { running: unknown; builds: unknown; pinned?: unknown }>(),
  'update:check': call<() => void>(),
  'update:download': call<() => void>(),
  'update:install': call<() => void>(),
  'update:event': event<unknown>(),
  'update:openLogFolder': call<() => void>(),
  'update:pick': call<(buildOrNull: unknown) => void>(),
  'update:restartNow': call<() => void>(),
  'update:seen': call<(version: unknown) => void>(),
  'update:setAuto': call<(on: boolean) => void>(),
  'update:status': call<() => unknown>(),
};
