import { call } from '../entry.ts';

export const promptBridge = {
  'prompt:improve': call<
    (details: { idea: unknown; reference: unknown; path: string; purpose: unknown; model: unknown }) => unknown
  >({ tab: true }),
};
