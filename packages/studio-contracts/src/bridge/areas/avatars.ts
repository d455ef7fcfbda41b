import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const avatarsBridge = {
  'avatars:fitDelivery': call<
    (details: { projectPath: Folder; script: unknown; strength: unknown; id: string }) => Record<string, unknown>
  >({ tab: true }),
  'avatars:list': call<() => unknown>({ tab: true }),
  'avatars:phoneCode': call<(details: { lang: unknown }) => unknown>({ tab: true }),
  'avatars:phoneStatus': call<(details: { code: unknown }) => unknown>({ tab: true }),
  'avatars:phoneTake': call<(details: { projectPath: Folder; code: unknown }) => unknown>({ tab: true }),
  'avatars:render': call<
    (details: {
      projectPath: Folder;
      requestId: string;
      ask: unknown;
      like?: { src: string; at: unknown; to: unknown; punch?: unknown };
    }) => boolean
  >({ tab: true }),
  'avatars:stopFit': call<(details: { id: string }) => { stopped: unknown }>({ tab: true }),
};
