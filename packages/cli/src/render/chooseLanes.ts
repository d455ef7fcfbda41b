/** What a stretch of the work has shown. */
export interface Stretch {
  /** Pages that have drawn. */
  lanes: number;
  /** As many as there may be, and how many of them are open. */
  most: number;
  open: number;
  framesPerSecond: number;
  /** Part of the time in which the encoder had no picture to take. */
  waited: number;
  /** It has just begun, and takes pictures faster than it can work on them. */
  isFilling: boolean;
  idleCores: number;
  framesLeft: number;
  /** How long a page takes until it draws. */
  openMs: number;
}

/** No encoder was seen to be faster, whatever it may take at first. */
const FASTEST = 250;
/** Waiting less than this part of the time, the encoder sets the pace. */
const HARDLY = 0.05;
/** What more pages have to bring. */
const LEAST_GAIN = 1.03;
/** Opening a page holds up those at work, and it brings less than they do: so much more must be saved by it. */
const WORTH = 2;

/**
 * Says after each stretch how many pages should draw in the next. More of them help as long as the encoder waits and the
 * processor has time; where they were seen to bring nothing, they rest again.
 */
export function createLaneChoice() {
  let last = { lanes: Infinity, framesPerSecond: 0 };
  let tooMany = Infinity;

  return (stretch: Stretch): number => {
    const { lanes, most, open, framesPerSecond, waited, isFilling, idleCores, framesLeft, openMs } = stretch;
    const before = last;
    last = stretch;
    if (waited < HARDLY) return lanes;
    if (lanes > before.lanes && framesPerSecond < before.framesPerSecond * LEAST_GAIN) {
      tooMany = lanes;
      return before.lanes;
    }
    const enough = Math.min(lanes / (1 - waited), isFilling ? (lanes * FASTEST) / framesPerSecond : Infinity);
    const more = Math.round(Math.min(enough - lanes, idleCores, Math.min(most, tooMany - 1) - lanes));
    if (more <= 0) return lanes;
    if (open > lanes) return Math.min(open, lanes + more);
    const leftMs = (framesLeft / framesPerSecond) * 1000 - openMs;
    return (leftMs * more) / (lanes + more) > openMs * WORTH ? lanes + more : lanes;
  };
}
