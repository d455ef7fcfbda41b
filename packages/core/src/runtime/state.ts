/** One record per page load. */
export interface RuntimeState {
  isPlaying: boolean;
  /** Seconds of the composition. */
  currentTime: number;
  /** Frames a second by which a composition's frames are counted. */
  canonicalFps: number;
  bridgeMuted: boolean;
  bridgeVolume: number;
  /** The browser refused to start sound, so media play on in silence until the person has pressed something. */
  mediaOutputMuted: boolean;
  nativeMediaSyncDisabled: boolean;
  webAudioMediaDisabled: boolean;
  mediaAutoplayBlockedPosted: boolean;
  playbackRate: number;
  /** 1 is full quality; below it the preview saves work where it is seen least. */
  previewQuality: number;
  /** Screen pixels to one pixel of the composition. */
  displayScale: number;
  /** Milliseconds of the page's monotonic clock. */
  bridgeLastPostedAt: number;
  bridgeMaxPostIntervalMs: number;
  tornDown: boolean;
}

export function createRuntimeState(): RuntimeState {
  return {
    isPlaying: false,
    currentTime: 0,
    canonicalFps: 30,
    bridgeMuted: false,
    bridgeVolume: 1,
    mediaOutputMuted: false,
    nativeMediaSyncDisabled: false,
    webAudioMediaDisabled: false,
    mediaAutoplayBlockedPosted: false,
    playbackRate: 1,
    previewQuality: 1,
    displayScale: devicePixelRatio,
    bridgeLastPostedAt: 0,
    bridgeMaxPostIntervalMs: 80,
    tornDown: false,
  };
}
