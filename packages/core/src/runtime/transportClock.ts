/**
 * The composition's time while it plays. It runs on the page's monotonic clock and leans towards the sound that is
 * playing, since a correction of the clock is invisible and one of the sound is not.
 */
export function createTransportClock(milliseconds: () => number = () => performance.now()) {
  let startedAt = 0;
  let from = 0;
  let rate = 1;
  let latest = 0;

  const read = () => from + ((milliseconds() - startedAt) / 1000) * rate;

  return {
    start(seconds: number, playbackRate: number) {
      startedAt = milliseconds();
      from = latest = seconds;
      rate = playbackRate;
    },
    /** Never runs backwards between two starts. */
    seconds(): number {
      latest = Math.max(latest, read());
      return latest;
    },
    /** `seconds` is where the sound is now. Called once a frame, so that a small error is gone within half a second. */
    leanTowards(seconds: number) {
      from += (seconds - read()) * 0.1;
    },
  };
}
