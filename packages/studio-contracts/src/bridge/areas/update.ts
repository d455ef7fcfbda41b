import type { UpdateBuilds, UpdateStatus } from '../../updates/updateStatus.ts';
import { call, event } from '../entry.ts';

export const updateBridge = {
  'update:status': call<() => UpdateStatus>(),
  'update:event': event<UpdateStatus>(),
  'update:check': call<() => void>(),
  'update:install': call<() => void>(),
  'update:restartNow': call<() => void>(),
  'update:download': call<() => void>(),
  'update:seen': call<(version: string) => void>(),
  /** Null: this copy updates through the browser. */
  'update:auto': call<() => boolean | null>(),
  'update:setAuto': call<(on: boolean) => void>(),
  'update:builds': call<() => UpdateBuilds>(),
  /** Null: back to the newest. */
  'update:pick': call<(build: string | null) => void>(),
  'update:openLogFolder': call<() => void>(),
};
