import type {
  StreamClipsStatus,
  StreamConnect,
  StreamOffers,
  StreamSettings,
  TwitchView,
} from '../../streams/streamStatus.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/** What starts or stops something is asked about first, unless the person's own page wants it. */
export const streamClipsBridge = {
  'streamClips:status': call<() => StreamClipsStatus>({ tab: true }),
  'streamClips:statusChanged': event<StreamClipsStatus>({ tab: true }),
  'streamClips:settings': call<() => StreamSettings & StreamOffers>({ tab: true }),
  'streamClips:connect': call<(options: StreamConnect) => StreamClipsStatus>({ tab: true }),
  'streamClips:disconnect': call<() => StreamClipsStatus>({ tab: true }),
  'streamClips:watchNext': call<() => StreamClipsStatus>({ tab: true }),

  // Posts; a clip is a project
  'streamClips:approvePost': call<(clip: Folder) => StreamClipsStatus>({ tab: true }),
  'streamClips:skipPost': call<(clip: Folder) => StreamClipsStatus>({ tab: true }),
  'streamClips:stopPost': call<(clip: Folder) => StreamClipsStatus>({ tab: true }),

  'streamClips:twitchStatus': call<() => TwitchView>({ tab: true }),
  /** Holds no code: each page asks for what it may see. */
  'streamClips:twitchStatusChanged': event<null>({ tab: true }),
  'streamClips:twitchConnect': call<() => TwitchView>({ tab: true }),
  'streamClips:twitchCancel': call<() => TwitchView>({ tab: true }),
  'streamClips:twitchDisconnect': call<() => TwitchView>({ tab: true }),
};
