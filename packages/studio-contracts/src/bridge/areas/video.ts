import { call, event } from '../entry.ts';

export const videoBridge = {
  'video:cancelCutOut': call<() => void>({ tab: true }),
  'video:cutOut': call<
    (details: {
      projectId: string;
      assetPath: string;
      targetVnaId: string;
      range: unknown;
      clickTime: unknown;
      frameIndex: unknown;
      clip: unknown;
      prompts: unknown;
      mask: unknown;
      object: unknown;
    }) => { historyEntryId: string }
  >({ tab: true }),
  'video:grabFrame': call<
    (
      projectId: string,
      assetPath: string,
      clickTime: string,
      range: unknown,
      details: { vnaId: string; selector: unknown; file: unknown },
    ) => { framePath: string; width: unknown; height: unknown; frameIndex: unknown; clip: unknown }
  >({ tab: true }),
  'video:cutOutProgress': event<unknown>({ tab: true }),
};
