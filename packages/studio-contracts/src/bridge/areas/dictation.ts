import { call } from '../entry.ts';

export const dictationBridge = {
  /** Whether there is a speech service to dictate to. */
  'dictation:isThere': call<() => boolean>({ tab: true }),
  /** `fallback`: why the second model answered. */
  'dictation:transcribe': call<
    (recording: { bytes: Uint8Array; surface: string }) => {
      text: string;
      fallback: string | null;
      scribeHeard?: string;
    }
  >({ tab: true }),
  /** The page's running dictation. */
  'dictation:cancel': call<(reason: string) => void>({ tab: true }),
};
