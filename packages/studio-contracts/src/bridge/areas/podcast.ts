import { podcastClipsBridge } from './podcast/clips.ts';
import { podcastColourBridge } from './podcast/colour.ts';
import { podcastCutBridge } from './podcast/cut.ts';
import { podcastGraphicsBridge } from './podcast/graphics.ts';
import { podcastSessionBridge } from './podcast/session.ts';
import { podcastVersionsBridge } from './podcast/versions.ts';

/** A talk with several cameras, or the person's own footage, becomes an episode. */
export const podcastBridge = {
  ...podcastSessionBridge,
  ...podcastCutBridge,
  ...podcastColourBridge,
  ...podcastClipsBridge,
  ...podcastVersionsBridge,
  ...podcastGraphicsBridge,
};
