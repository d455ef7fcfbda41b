import { call } from '../entry.ts';

export const storageBridge = {
  'storage:flush': call<(nameOfThe: unknown) => void>(),
};
