import { call } from '../entry.ts';

export const dictationBridge = {
  'dictation:cancel': call<() => void>({ tab: true }),
  'dictation:transcribe': call<
    (details: { bytes: unknown; surface: unknown }) => { text: string; fallback: unknown; scribeHeard?: unknown }
  >({ tab: true }),
};
