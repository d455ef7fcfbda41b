/**
 * Media are sought this much into the wanted frame. Exactly on the boundary between two frames, rounding in the decoder
 * would show the earlier one.
 */
const MEDIA_ELEMENT_LEAD_SECONDS = 0.001;

/** What `currentTime` has to be so that the picture of `sourceSeconds` shows. */
export function mediaElementTime(sourceSeconds: number, durationSeconds = Infinity): number {
  const last = Number.isFinite(durationSeconds) ? Math.max(0, durationSeconds - MEDIA_ELEMENT_LEAD_SECONDS) : Infinity;
  return Math.min(Math.max(0, sourceSeconds) + MEDIA_ELEMENT_LEAD_SECONDS, last);
}

/** The start of the frame that is on screen at `seconds`. Floating point noise just below a boundary counts as on it. */
function quantizeTimeToFrame(seconds: number, fps: number): number {
  return Math.floor(seconds * fps + 1e-4) / fps;
}

/** Where a seek shows the film: a moment that exists in it, never before its start or after its last frame. */
export function quantizeSeekTime(seconds: number, fps: number, durationSeconds: number): number {
  const wanted = quantizeTimeToFrame(Number.isFinite(seconds) ? Math.max(0, seconds) : 0, fps);
  if (!(durationSeconds > 0)) return wanted;
  return Math.min(wanted, Math.max(0, (Math.ceil(durationSeconds * fps - 1e-4) - 1) / fps));
}
