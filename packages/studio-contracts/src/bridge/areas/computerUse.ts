/*
 * Declares the calls that read two permissions, turn on one of them at a time, and read or set
 * whether to ask before acting.
 */
import { call } from '../entry.ts';

export const computerUseBridge = {
  'computerUse:permissions': call<() => { accessibility: boolean; screen: boolean } | null>({ tab: true }),
  'computerUse:turnOn': call<(permission: 'accessibility' | 'screen') => void>(),
  'computerUse:setupNotes': call<() => string[]>({ tab: true }),
  'computerUse:askBeforeActing': call<() => boolean>({ tab: true }),
  'computerUse:setAskBeforeActing': call<(on: boolean) => boolean>({ tab: true }),
};
