import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const voicesBridge = {
  'voices:avatar': call<(avatarId: string) => { at: 'ready'; value: unknown }>({ tab: true }),
  'voices:clone': call<
    (details: { at: 'recording'; bytes: unknown; name: string; voice_id: string }) => { at: 'ready'; message: unknown }
  >({ tab: true }),
  'voices:list': call<
    (details: { type?: unknown; token?: unknown }) => {
      at: 'ready';
      value: unknown;
      next: unknown;
      need?: unknown;
      message: unknown;
    }
  >({ tab: true }),
  'voices:mirror': call<(details: { projectPath: Folder; voice_id: string; bytes: unknown }) => { at: 'ready' }>({
    tab: true,
  }),
  'voices:mirrorVideo': call<
    (details: { projectPath: Folder; recording: unknown; voice_id: string; speaker?: unknown }) => {
      at: 'ready';
      value: unknown;
    }
  >({ tab: true }),
  'voices:speakers': call<(project: Folder, recording: unknown) => boolean>({ tab: true }),
};
