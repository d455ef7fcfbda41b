/** The commands that a host may send. */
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

export const PROTOCOL_VERSION = 1;

/** On every element whose time has not come or is over. A style rule of the runtime hides what carries it. */
export const OFF_STAGE_ATTR = 'data-vna-off';
