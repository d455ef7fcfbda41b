import { call, event } from '../entry.ts';

export const appearanceBridge = {
  'appearance:chromeChanged': event<unknown>(),
  'appearance:setChrome': call<(chrome: string) => void>(),
};
