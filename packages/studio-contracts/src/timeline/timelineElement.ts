import type { ProjectPath, Seconds } from '../units.ts';

/**
 * A clip as the composition's frame reports it. Known by `key`; keep the key and look the clip up again before acting.
 * `start` is on the film's clock; its own file says `start` less `parentCompositionStart`.
 */
export interface TimelineElement {
  key: string;
  id: string;
  label: string;
  tag: string;
  kind?: string;
  text?: string;

  start: Seconds;
  duration: Seconds;
  parentCompositionId?: string;
  parentCompositionStart?: Seconds;

  /** The row it is shown in, and the one its file says. */
  track: number;
  authoredTrack: number;
  zIndex: number;
  stackingContextId?: string;
  expandedHostKey?: string;

  domId?: string;
  vnaId?: string;
  selector?: string;
  selectorIndex?: number;
  /** Absent: index.html. */
  sourceFile?: ProjectPath;

  src?: string;
  compositionSrc?: ProjectPath;
  /** Length of the whole recording. */
  sourceDuration?: Seconds;
  /** Where in the recording the clip begins, and the attribute that says so. */
  playbackStart?: Seconds;
  playbackStartAttr?: 'playback-start' | 'media-start';
  playbackRate?: number;
  /** The id of its ramp, or "custom". */
  speedRamp?: string;
  /** JSON. */
  colorGrading?: string;

  hasAudio?: boolean;
  /** Gain; absent: 1. */
  volume?: number;
  fadeIn?: Seconds;
  fadeOut?: Seconds;
  /** JSON. */
  fxChain?: string;
  /** For whose voice it makes room, as its file says it. */
  carve?: string;
  /** JSON. */
  automation?: string;
  /** JSON: what the person has made of a song's beats. */
  beats?: string;

  audioGroup?: string;
  audioGroupLabel?: string;
  audioGroupVolume?: number;
  audioGroupHidden?: boolean;
  audioGroupFxChain?: string;
  audioGroupAutomation?: string;
  audioGroupCarve?: string;

  linkId?: string;
  syncOrigin?: string;
  /** How the clip before it on its row gives way to this one, and in how many seconds. */
  transition?: string;
  transitionSeconds?: Seconds;
  /** The name of the one that the film's own script builds in that place. */
  transitionLabel?: string;
  /** The id of the look of its captions. */
  captionStyle?: string;
  timelineRole?: string;
  hidden?: true;
  timelineLocked?: true;
}
