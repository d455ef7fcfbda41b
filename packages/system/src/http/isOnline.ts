import { networkInterfaces } from 'node:os';

/** Whether this computer has any network at all. What lies behind it is another matter. */
export const isOnline = (): boolean =>
  Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal));
