import { call, event } from '../entry.ts';

export const editBridge = {
  'edit:step': event<unknown>(),
  'edit:text': call<(choice: 'undo' | 'redo') => void>(),
};
