/** How the seconds of a media file lie on the composition's clock. */
import type { ElementView } from '../contract/elements.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';

/** A clip that outlasts its file by less than this is not cut: containers round their lengths. */
export const MEDIA_DURATION_CLAMP_EPSILON_SECONDS = 0.05;

export function isMediaElement(element: ElementView): boolean {
  return element.localName === 'video' || element.localName === 'audio';
}

/** The attribute that an edit of the media start writes to: the one that counts. */
export function mediaStartAttribute(element: ElementView): string {
  return element.hasAttribute(ATTRIBUTE.playbackStart) ? ATTRIBUTE.playbackStart : ATTRIBUTE.mediaStart;
}

/** Source second at which the element begins to play. */
export function readMediaStart(element: ElementView): number {
  return Math.max(0, parseNumeric(element.getAttribute(mediaStartAttribute(element))) ?? 0);
}

/** Source seconds that a loop has behind it when its clip begins. It still turns round to its media start. */
export function readLoopOffset(element: ElementView): number {
  return element.hasAttribute('loop') ? Math.max(0, parseNumeric(element.getAttribute(ATTRIBUTE.loopOffset)) ?? 0) : 0;
}

export function normalizePlaybackRate(rate: number | null | undefined): number {
  return rate !== null && rate !== undefined && Number.isFinite(rate) && rate > 0 ? rate : 1;
}

export function readElementPlaybackRate(element: ElementView): number {
  return normalizePlaybackRate(parseNumeric(element.getAttribute(ATTRIBUTE.playbackRate)));
}

/** Seconds that what is left of the source takes at its rate. A start behind the file's end counts as none. */
export function resolveNaturalMediaTimelineDuration(
  sourceSeconds: number,
  mediaStart: number,
  playbackRate: number,
): number | null {
  if (!Number.isFinite(sourceSeconds)) return null;
  const left = sourceSeconds - mediaStart;
  return (left > 0 ? left : sourceSeconds) / normalizePlaybackRate(playbackRate);
}

export function shouldClampMediaDuration(authoredSeconds: number, naturalSeconds: number): boolean {
  return naturalSeconds > 0 && authoredSeconds > naturalSeconds + MEDIA_DURATION_CLAMP_EPSILON_SECONDS;
}
