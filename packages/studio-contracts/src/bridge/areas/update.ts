import type { UpdateBuilds, UpdateStatus } from '../../updates/updateStatus.ts';
import { call, event } from '../entry.ts';

/** The updater comes after Home is painted. A page that asks for it earlier makes all that is not Home come first. */
export const updateBridge = {
  'update:status': call<() => UpdateStatus>(),
  'update:event': event<UpdateStatus>(),
  /** Settles when the answer is there; the status tells it. */
  'update:check': call<() => void>(),
  /** Begins; the status tells how it goes. Also after an error with `retry`. */
  'update:install': call<() => void>(),
  /** Waits no longer for what holds the restart, and stops it. */
  'update:restartNow': call<() => void>(),
  /** Fetches the new version with the browser. */
  'update:download': call<() => void>(),
  'update:seen': call<(version: string) => void>(),
  /** Null: this copy updates through the browser. */
  'update:auto': call<() => boolean | null>(),
  'update:setAuto': call<(on: boolean) => void>(),
  'update:builds': call<() => UpdateBuilds>(),
  /** Null: back to the newest. Asks the person first. */
  'update:pick': call<(build: string | null) => void>(),
  'update:openLogFolder': call<() => void>(),
};
