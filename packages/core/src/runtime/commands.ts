/*
 * Turns the host's commands into calls on the parts of the runtime and into changes of the shared
 * `state`. Settings are written to `state` before `media.sync` or `redraw` is called, since
 * neither is handed the new value. Handlers in `parts.others` are spread last, so one for the same
 * action replaces the one written here.
 */
import type { PreviewCommand } from '@vantora/studio-contracts/preview/messages.ts';
import type { RuntimeState } from './state.ts';

/**
 * Ties each action to the command that carries it, so a handler can take its fields without a
 * check.
 */
type Commands = {
  [Action in PreviewCommand['action']]?: (command: Extract<PreviewCommand, { action: Action }>) => void;
};

interface Parts {
  state: RuntimeState;
  sound: { takeAll: () => void };
  media: { sync: (time: number) => void };
  lighter: { setLight: (light: boolean) => void };
  ownMotion: { setFree: (free: boolean) => void };
  play: () => void;
  pause: () => void;
  seek: (seconds: number) => Promise<void>;
  setRate: (rate: number) => void;
  redraw: () => void;
  reportSlowly: (slow: boolean) => void;
  tellFacts: () => void;
  /** Those that have a place of their own. */
  others: Commands;
}

/** What the page that holds the frame may ask of the film. */
export function createCommands(parts: Parts): Commands {
  const { state, sound, media, lighter, ownMotion, redraw } = parts;
  return {
    play: parts.play,
    pause: parts.pause,
    seek: ({ timeSeconds }) => void parts.seek(timeSeconds),
    'set-playback-rate': ({ playbackRate }) => parts.setRate(playbackRate),
    'set-muted': ({ muted }) => {
      state.bridgeMuted = muted;
      // The person has pressed something by now. If that is not enough, the next refusal is told again.
      if (!muted) state.mediaOutputMuted = state.mediaAutoplayBlockedPosted = false;
      media.sync(state.currentTime);
    },
    'set-volume': ({ volume }) => {
      // Kept from 0 to 1: 1.7 becomes 1 and -0.2 becomes 0.
      state.bridgeVolume = Math.min(1, Math.max(0, volume));
      media.sync(state.currentTime);
    },
    'set-native-media-sync-disabled': ({ disabled }) => {
      state.nativeMediaSyncDisabled = disabled;
    },
    'set-web-audio-media-disabled': ({ disabled }) => {
      state.webAudioMediaDisabled = disabled;
      if (!disabled) sound.takeAll();
    },
    'set-display-scale': ({ scale }) => {
      // Zero, a negative number and NaN all fall back to 1.
      state.displayScale = scale > 0 ? scale : 1;
    },
    'set-preview-quality': ({ level }) => {
      // Written this way round so that NaN is turned away too, which `level <= 0` would let
      // through.
      if (!(level > 0)) return;
      state.previewQuality = Math.min(1, level);
      // A level of 0.5 turns the light mode on; 1 or more turns it off and is kept as 1.
      lighter.setLight(level < 1);
      redraw();
    },
    'set-own-motion': ({ free }) => ownMotion.setFree(free),
    'set-idle-heartbeat': ({ slow }) => parts.reportSlowly(slow),
    'request-preview-facts': parts.tellFacts,
    ...parts.others,
  };
}
