/** What a composition page and its host agree on. Both sides, the compiler and the captures read these names here. */

export const VANTORA_BRIDGE_SOURCES = { host: 'vna-parent', preview: 'vna-preview' } as const;

export const VANTORA_CONTROL_ACTIONS = [
  'play',
  'pause',
  'seek',
  'set-muted',
  'set-volume',
  'set-playback-rate',
  'set-native-media-sync-disabled',
  'set-web-audio-media-disabled',
  'set-idle-heartbeat',
  'set-display-scale',
  'set-preview-quality',
  'request-preview-facts',
  'retry-preview-copies',
  'set-runtime-data',
  'clear-runtime-data',
  'enable-pick-mode',
  'disable-pick-mode',
] as const;

/** Page globals that hosts, captures and composition scripts may rely on. */
export const VANTORA_RUNTIME_GLOBALS = {
  timelines: '__timelines',
  timeline: '__timeline',
  player: '__player',
  playerReady: '__playerReady',
  renderReady: '__renderReady',
  runtime: '__vna',
  acceleratedCanvases: '__vnaAcceleratedCanvases',
  variables: '__vnaVariables',
} as const;

export const PROTOCOL_VERSION = 1;

/** Stands before the message of an error that one of the composition's own callbacks threw while its scene was drawn. */
export const SCENE_CALLBACK_ERROR_PREFIX = '[Vantora] scene callback error:';
