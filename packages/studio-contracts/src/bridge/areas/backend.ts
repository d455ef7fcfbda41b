import { call } from '../entry.ts';

type Backend = 'prod' | 'dev';

export interface BackendState {
  running: Backend;
  chosen: Backend;
  devAvailable: boolean;
}

export const backendBridge = {
  'backend:get': call<() => BackendState | null>(),
  /** Signs out and starts the app again. */
  'backend:set': call<(backend: Backend) => BackendState | null>(),
};
