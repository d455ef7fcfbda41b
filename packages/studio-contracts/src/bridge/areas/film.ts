import { send } from '../entry.ts';

export const filmBridge = {
  /** A change of the film is not painted yet. Counts as painted after 60 s. `failed`: nor will it be. */
  'film:paintPending': send<(pending: boolean, failed?: boolean) => void>({ tab: true }),
};
