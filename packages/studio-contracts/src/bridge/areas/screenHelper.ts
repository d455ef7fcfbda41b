/*
 * Types one event that brings the look, and two sends without arguments or answer.
 */
import type { ResolvedChrome } from '../../appearance.ts';
import { event, send } from '../entry.ts';

export const screenHelperBridge = {
  'screenHelper:look': event<{ chrome: ResolvedChrome; [detail: string]: unknown }>(),
  'screenHelper:drag': send<() => void>(),
  'screenHelper:close': send<() => void>(),
};
