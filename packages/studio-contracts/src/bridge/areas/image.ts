import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const imageBridge = {
  'image:cancelModels': call<() => void>({ tab: true }),
  'image:clickAgentClose': call<() => void>({ tab: true }),
  'image:clickAgentOpen': call<() => void>({ tab: true }),
  'image:clickAsk': call<
    (details: {
      projectId: string;
      assetPath: string;
      at: unknown;
    }) => { prompts: unknown; pick: unknown; label: string } | null
  >({ tab: true }),
  'image:clickCancel': call<() => void>({ tab: true }),
  'image:commit': call<
    (details: {
      verb: unknown;
      projectId: string;
      assetPath: string;
      imageKey: unknown;
      mask: unknown;
      prompts: unknown;
      target: unknown;
    }) => { files: unknown; vnaId: string; elementId: string; historyEntryId: string }
  >({ tab: true }),
  'image:ensureModels': call<(list: string[]) => boolean>({ tab: true }),
  'image:fill': call<(mask: string, workSize: string, dilate: string) => unknown>({ tab: true }),
  'image:finalize': call<(details: { token: unknown; onlyClicked: unknown }) => unknown>({ tab: true }),
  'image:clickProgress': event<unknown>({ tab: true }),
  'image:modelProgress': event<unknown>({ tab: true }),
  'image:proposedSelection': event<{
    projectPath: Folder;
    asset: unknown;
    prompts: unknown;
    pick: unknown;
    label: string;
  }>({ tab: true }),
  'image:prepare': call<
    (details: { projectId: string; assetPath: string }) => { imageKey: unknown; width: unknown; height: unknown }
  >({ tab: true }),
  'image:restoreOriginal': call<(details: { projectId: string; vnaId: string; file: unknown }) => unknown>({
    tab: true,
  }),
  'image:segment': call<
    (details: {
      imageKey: unknown;
      points: unknown;
      labels: unknown;
      box: unknown;
      pick: unknown;
      prevToken: unknown;
      purpose: unknown;
    }) => { token: unknown }
  >({ tab: true }),
  'image:status': call<() => { supported: unknown; models: unknown; runtimeBytes: unknown; video: unknown }>({
    tab: true,
  }),
  'image:undoCommit': call<(details: { projectId: string; historyEntryId: string }) => { reason: string }>({
    tab: true,
  }),
  'image:useEverywhere': call<
    (details: { projectId: string; vnaId: string; file: unknown }) => { updated: unknown; historyEntryId: string }
  >({ tab: true }),
};
