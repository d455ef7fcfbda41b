import { call } from '../entry.ts';

export const dictationBridge = {
  'dictation:transcribe': call<
    (recording: { bytes: Uint8Array; surface: string }) => { text: string; fallback: boolean; scribeHeard?: string }
  >({ tab: true }),
  'dictation:cancel': call<() => void>({ tab: true }),
};
