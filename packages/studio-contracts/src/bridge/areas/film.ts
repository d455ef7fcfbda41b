import { send } from '../entry.ts';

export const filmBridge = {
  'film:paintPending': send<(pendingCountsAs: unknown) => void>(),
};
