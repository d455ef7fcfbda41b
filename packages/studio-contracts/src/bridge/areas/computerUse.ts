import { call } from '../entry.ts';

export const computerUseBridge = {
  'computerUse:askBeforeActing': call<() => boolean>({ tab: true }),
  'computerUse:permissions': call<() => { accessibility: unknown; screen: unknown } | null>({ tab: true }),
  'computerUse:setAskBeforeActing': call<(on: boolean) => unknown>({ tab: true }),
  'computerUse:setupNotes': call<() => string[]>({ tab: true }),
  'computerUse:turnOn': call<(choice: 'accessibility' | 'screen') => void>(),
};
