import { event, send } from '../entry.ts';

export const screenHelperBridge = {
  'screenHelper:close': send<() => void>(),
  'screenHelper:look': event<unknown>(),
  'screenHelper:drag': send<() => void>(),
};
