/*
 * Declares the events that bring a tag its look and its words, picture and state.
 */
import type { ResolvedChrome } from '../../appearance.ts';
import { event } from '../entry.ts';

export const computerTagBridge = {
  'tag:look': event<{ chrome: ResolvedChrome; [detail: string]: unknown }>(),
  'tag:view': event<{ words: string; shot?: string; moving: boolean; ending: boolean; side: string }>(),
};
