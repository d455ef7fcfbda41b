import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface StreamSettings {
  channel: string | null;
  autoRecord: boolean;
  templates: boolean;
  autoPost: boolean;
  vision: boolean;
  overlay: string;
}

export interface StreamClipsStatus {
  state: string;
  [detail: string]: unknown;
}

export interface TwitchStatus {
  connected: boolean;
  [detail: string]: unknown;
}

export const streamClipsBridge = {
  'streamClips:status': call<() => StreamClipsStatus>({ tab: true }),
  'streamClips:statusChanged': event<StreamClipsStatus>({ tab: true }),
  'streamClips:settings': call<() => StreamSettings & { hasPassword: boolean; canAutoPost: boolean }>({ tab: true }),
  'streamClips:connect': call<(settings: StreamSettings & { password?: string }) => StreamClipsStatus>(),
  'streamClips:disconnect': call<() => StreamClipsStatus>(),
  'streamClips:watchNext': call<() => StreamClipsStatus>(),

  // Posts; a clip is a project
  'streamClips:approvePost': call<(clip: Folder) => StreamClipsStatus>(),
  'streamClips:skipPost': call<(clip: Folder) => StreamClipsStatus>({ tab: true }),
  'streamClips:stopPost': call<(clip: Folder) => StreamClipsStatus>(),

  'streamClips:twitchStatus': call<() => TwitchStatus>({ tab: true }),
  'streamClips:twitchStatusChanged': event<TwitchStatus>({ tab: true }),
  'streamClips:twitchConnect': call<() => TwitchStatus>(),
  'streamClips:twitchCancel': call<() => TwitchStatus>({ tab: true }),
  'streamClips:twitchDisconnect': call<() => TwitchStatus>(),
};
