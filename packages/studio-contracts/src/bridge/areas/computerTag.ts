import { event } from '../entry.ts';

export const computerTagBridge = {
  'tag:look': event<unknown>(),
  'tag:view': event<{ words: unknown; shot: unknown; moving: unknown; ending: unknown; side: unknown }>(),
};
