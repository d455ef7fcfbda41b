/*
 * Makes a video element speak the messages of a preview: its media events go out through `tell` as
 * preview events, and the commands given to `send` become calls and property changes on the
 * element. The element itself holds the state, so each report reads it afresh. One abort signal
 * ends the listeners and also quiets a refused play that comes in after `close`.
 */
import { mediaElementTime } from '@vantora/core/runtime/mediaElementTime.ts';
import { PREVIEW_PROTOCOL } from '@vantora/studio-contracts/preview/messages.ts';
import type { PreviewCommands, PreviewEvent, PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import type { FilmEvents } from './filmEvents.ts';
import type { PreviewLink } from './previewLink.ts';

export const VIDEO_FAILED = 'video_load_failed';

/** A plain video file behind the same link as a composition: one player steers both. It has no elements to ask for. */
export function createVideoLink(
  video: HTMLVideoElement,
  tell: (event: PreviewEvent) => void,
  on: FilmEvents['on'],
): PreviewLink {
  const closed = new AbortController();
  const say = <Type extends keyof PreviewEvents>(type: Type, fields: PreviewEvents[Type]) =>
    tell({ ...(fields as object), type, source: 'vna-preview' } as PreviewEvent);
  // The element gives NaN before its metadata and Infinity for an endless stream; both are told as
  // 0.
  const duration = () => (Number.isFinite(video.duration) ? video.duration : 0);
  const state = () => say('state', { isPlaying: !video.paused, time: video.currentTime, duration: duration() });
  const size = () => video.videoWidth > 0 && say('size', { width: video.videoWidth, height: video.videoHeight });

  const heard = {
    loadedmetadata() {
      say('ready', { protocolVersion: PREVIEW_PROTOCOL, fps: 30, capabilities: {} });
      size();
      say('timeline-ready', { duration: duration(), assetsReady: false });
    },
    loadeddata: () => say('timeline-ready', { duration: duration(), assetsReady: true }),
    seeked() {
      state();
      say('seeked', { time: video.currentTime });
    },
    error() {
      // `video.error` may be null and its message may be empty, so the code falls back to null and
      // the message to a fixed sentence.
      const { message, code = null } = video.error ?? {};
      say('diagnostic', { code: VIDEO_FAILED, details: { message: message || 'Video failed to load', code } });
    },
    resize: size,
    durationchange: state,
    playing: state,
    pause: state,
    // It also comes in a hidden page, which is given no frames.
    timeupdate: () => video.seeking || state(),
  };
  for (const [name, hear] of Object.entries(heard)) video.addEventListener(name, hear, { signal: closed.signal });

  function play() {
    video.play().catch((failure: unknown) => {
      // Only a refusal of unmuted playback is tried again, this time muted. As the second try
      // finds `muted` set, a further refusal ends here instead of going round.
      if (closed.signal.aborted || (failure as Error).name !== 'NotAllowedError' || video.muted) return;
      video.muted = true;
      say('autoplay-blocked', {});
      play();
    });
  }
  const commands: { [Action in keyof PreviewCommands]?: (fields: PreviewCommands[Action]) => void } = {
    play,
    pause: () => video.pause(),
    seek({ timeSeconds }) {
      video.pause();
      video.currentTime = mediaElementTime(timeSeconds, video.duration);
    },
    'set-muted': ({ muted }) => (video.muted = muted),
    'set-volume': ({ volume }) => (video.volume = volume),
    'set-playback-rate': ({ playbackRate }) => (video.defaultPlaybackRate = video.playbackRate = playbackRate),
  };

  return {
    on,
    request: () => Promise.resolve(null),
    requestNewest: () => Promise.resolve(null),
    send(action, fields) {
      commands[action]?.(fields);
      // Tells whether the action has an entry above, not whether the element could carry it out.
      return action in commands;
    },
    lendFocus() {},
    close() {
      // The listeners go first, so that nothing the unloading fires is told as an event of the
      // film.
      closed.abort();
      video.removeAttribute('src');
      video.load();
    },
  };
}
