import type { Chrome } from '../../appearance.ts';
import { call, event } from '../entry.ts';

export const appearanceBridge = {
  /** Remembered for the next start, and painted behind the pages. */
  'appearance:setChrome': call<(chrome: Chrome) => void>(),
  /** Chosen in the app's menu. */
  'appearance:chromeChanged': event<Chrome>(),
};
