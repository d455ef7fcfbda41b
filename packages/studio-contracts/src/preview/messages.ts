import type { TimelineElement } from '../timeline/timelineElement.ts';
import type { Box, Point, Seconds, Size } from '../units.ts';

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
  'request-preview-facts': unknown;
  'retry-preview-copies': unknown;
  'enable-pick-mode': unknown;
  'disable-pick-mode': unknown;
}

export type PreviewCommand = {
  [Action in keyof PreviewCommands]: {
    source: 'vna-parent';
    type: 'control';
    action: Action;
    fps: number;
  } & PreviewCommands[Action];
}[keyof PreviewCommands];

/** Frame to page: `{ source: 'vna-preview', type, … }`. */
export interface PreviewEvents {
  /** After each, the page asks for its handles again and sends runtime data, quality, mute and scale again. */
  ready: { protocolVersion: typeof PREVIEW_PROTOCOL; fps: number; capabilities: Record<string, unknown> };
  state: { isPlaying: boolean; time: Seconds; duration: Seconds };
  timeline: { clips: TimelineElement[] };
  'preview-copies': { copies: Record<string, unknown> };
  'preview-health': { health: Record<string, unknown> };
  'preview-facts': { facts: Record<string, unknown> };
  diagnostic: { code: string; details: unknown };
  'timeline-ready': { duration: Seconds; assetsReady: boolean };
  'runtime-data-applied': { channel: string; requestId: number; error?: string };
  'autoplay-blocked': unknown;
  size: Size;
  /** Elements were added, removed or restyled. */
  changed: unknown;
  seeked: { time: Seconds };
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
