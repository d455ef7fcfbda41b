import { call, event } from '../entry.ts';

type Step = 'undo' | 'redo';

export const editBridge = {
  /** From the Edit menu. */
  'edit:step': event<Step>(),
  /** The browser's own undo of a text field. */
  'edit:text': call<(step: Step) => void>(),
};
