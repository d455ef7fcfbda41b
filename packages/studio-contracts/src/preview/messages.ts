import type { TimelineElement } from '../timeline/timelineElement.ts';
import type { Box, Point, Seconds, Size } from '../units.ts';
import type { PlaybackHealth, PreviewCopies, PreviewFacts } from './health.ts';

export const PREVIEW_PROTOCOL = 1;

/** Page to frame: `{ source: 'vna-parent', type: 'control', action, fps, … }`. Boxes and points are pixels of the composition. */
export interface PreviewCommands {
  play: unknown;
  pause: unknown;
  seek: { timeSeconds: Seconds; frame: number };
  'set-playback-rate': { playbackRate: number };
  'set-muted': { muted: boolean };
  'set-volume': { volume: number };
  'set-idle-heartbeat': { slow: boolean };
  'set-native-media-sync-disabled': { disabled: boolean };
  'set-web-audio-media-disabled': { disabled: boolean };
  'set-runtime-data': { channel: string; requestId: number; value: unknown };
  'clear-runtime-data': { channel: string; requestId: number };
  /** Screen pixels to one pixel of the composition. */
  'set-display-scale': { scale: number };
  'set-preview-quality': { level: number };
  /** What another page of this film has found out: whether what moves by itself can be put to any moment at once. */
  'set-own-motion': { free: boolean };
  'request-preview-facts': unknown;
  'retry-preview-copies': unknown;
  /** The answer to "frames-wanted": an `ImageBitmap` for each request, or none at all. */
  'lend-frames': { id: number; frames: unknown[] };
  'enable-pick-mode': unknown;
  'disable-pick-mode': unknown;
}

export type PreviewCommand = {
  [Action in keyof PreviewCommands]: {
    source: 'vna-parent';
    type: 'control';
    action: Action;
    fps: number;
    /** Names a command that starts, stops or moves the film. */
    order?: number;
  } & PreviewCommands[Action];
}[keyof PreviewCommands];

/** Frame to page: `{ source: 'vna-preview', type, … }`. */
export interface PreviewEvents {
  /** After each, the page asks for its handles again and sends runtime data, quality, mute and scale again. */
  /** Its page has arrived, and none of the film's scripts has run yet. */
  arrived: unknown;
  ready: { protocolVersion: typeof PREVIEW_PROTOCOL; fps: number; capabilities: Record<string, unknown> };
  /** `order`: the last one that was carried out. */
  state: { isPlaying: boolean; time: Seconds; duration: Seconds; order?: number };
  timeline: { clips: TimelineElement[] };
  'preview-copies': { copies: PreviewCopies };
  'preview-health': { health: PlaybackHealth };
  'preview-facts': { facts: PreviewFacts };
  diagnostic: { code: string; details: unknown };
  'timeline-ready': { duration: Seconds; assetsReady: boolean };
  'runtime-data-applied': { channel: string; requestId: number; error?: string };
  /** Exact pictures of standing videos that are slow to find their own; `time` in seconds of the file. */
  'frames-wanted': { id: number; requests: { source: string; time: Seconds }[] };
  'autoplay-blocked': unknown;
  /** `hasGlass`: something in it filters the picture behind it. */
  size: Size & { hasGlass?: boolean };
  /** Elements were added, removed or restyled. */
  changed: unknown;
  seeked: { time: Seconds };
  /** What moves by itself in this film cannot go back: only a page that is loaded anew shows this moment as it is. */
  lost: unknown;
  key: { key: string; code: string; shift: boolean; alt: boolean; ctrl: boolean; meta: boolean };
  pressed: Point;
  picked: { tagName: string; id?: string; className?: string; boundingBox: Box };
  text: {
    html: string;
    caret: Box | null;
    selection: { rect: Box; styles: Record<string, string>; colours: string[] } | null;
  };
}

export type PreviewEvent = {
  [Type in keyof PreviewEvents]: { source: 'vna-preview'; type: Type } & PreviewEvents[Type];
}[keyof PreviewEvents];
