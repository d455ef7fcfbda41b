import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const streamClipsBridge = {
  'streamClips:approvePost': call<(project: Folder) => unknown>(),
  'streamClips:connect':
    call<
      (details: {
        channel: unknown;
        password?: unknown;
        autoRecord: unknown;
        templates: unknown;
        autoPost: unknown;
        vision: unknown;
        overlay: unknown;
      }) => unknown
    >(),
  'streamClips:disconnect': call<() => unknown>(),
  'streamClips:statusChanged': event<unknown>({ tab: true }),
  'streamClips:twitchStatusChanged': event<unknown>({ tab: true }),
  'streamClips:settings': call<
    () => {
      channel: unknown;
      autoRecord: unknown;
      templates: unknown;
      autoPost: unknown;
      vision: unknown;
      overlay: unknown;
      hasPassword: unknown;
      canAutoPost: unknown;
    }
  >({ tab: true }),
  'streamClips:skipPost': call<(project: Folder) => unknown>({ tab: true }),
  'streamClips:status': call<() => unknown>({ tab: true }),
  'streamClips:stopPost': call<(project: Folder) => unknown>(),
  'streamClips:twitchCancel': call<() => unknown>({ tab: true }),
  'streamClips:twitchConnect': call<() => unknown>(),
  'streamClips:twitchDisconnect': call<() => unknown>(),
  'streamClips:twitchStatus': call<() => unknown>({ tab: true }),
  'streamClips:watchNext': call<() => unknown>(),
};
