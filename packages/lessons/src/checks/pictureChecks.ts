/*
 * These checks judge the finished piece by its black stretches, its still ending, its length and
 * its shape. The first two go through one helper that fetches the video and turns a missing or
 * failed one into an unverified result. The length comes from the pages where they give it and
 * from the video otherwise, while the shape needs the pages alone.
 */
import { noteError } from '@vantora/system/reports/noteError.ts';
import {
  type Check,
  type CheckContext,
  numberIn,
  plainNumber,
  secondsText,
  unverified,
  type Verdict,
  verdict,
  type WatchedVideo,
} from './check.ts';

// What only the finished picture shows.

const shortest = 0.04;
/** How far a cut or the encoder may move an edge. */
const edge = 0.2;

/**
 * `look` runs inside the `try` as well, so an error while judging the video is noted and ends as
 * unverified, not as a failed check.
 */
async function watched(context: CheckContext, what: string, look: (video: WatchedVideo) => Verdict) {
  try {
    const video = await context.video();
    if (video) return look(video);
    return unverified(`Couldn't look at the ${what}: there is no video of your piece as it is now. Check it again.`);
  } catch (failure) {
    noteError(failure, 'lessonVideo');
    return unverified(`Couldn't look at the ${what} in the video of your piece. Check it again.`);
  }
}

export const blackFrames: Check = (context, parameters) =>
  watched(context, 'black frames', ({ black }) => {
    // A lesson can't ask for less than `shortest`, even with a `maxS` of 0.
    const least = Math.max(shortest, numberIn(parameters, 'maxS', 0.3));
    const found = black
      .map(({ end, start }) => ({ start, length: end - start }))
      .filter(({ length }) => length >= least);
    const [first] = found;
    if (!first) return verdict(true, `No black stretch over ${plainNumber(least)}s`);
    const longest = Math.max(...found.map(({ length }) => length));
    return verdict(false, `Black for ${longest.toFixed(2)}s from ${first.start.toFixed(1)}s`);
  });

export const finalHoldS: Check = (context, parameters) =>
  watched(context, 'ending', ({ facts, still }) => {
    const asked = numberIn(parameters, 's');
    const end = facts.seconds!;
    // With an end at 10s and 2s asked, one still stretch must start by 8.2s and last until 9.8s or
    // later.
    const holds = still.some((one) => one.start <= end - asked + edge && one.end >= end - edge);
    return verdict(
      holds,
      holds ? `The end holds for ${secondsText(asked)}` : `The end does not hold still for ${secondsText(asked)}`,
    );
  });

export const duration: Check = async (context, parameters) => {
  const asked = numberIn(parameters, 's');
  // A video that can't be made counts as no length here, which leads to unverified.
  const seconds = context.film.seconds ?? (await context.video().catch(() => undefined))?.facts.seconds;
  if (!seconds) return unverified("Couldn't tell how long your piece is. Play it to its end.");
  const holds = Math.abs(seconds - asked) <= 0.1;
  const found = `Your piece is ${secondsText(seconds)} long.`;
  return verdict(holds, holds ? found : `${found} The brief says ${secondsText(asked)}.`);
};

export const frameSize: Check = ({ film, size }) => {
  if (!film.size) return unverified("Couldn't tell the shape of your piece.");
  // 1280 × 720 passes for 1920 × 1080, as both come to about 1.78. An upright 1080 × 1920 gives
  // 0.56 and fails.
  const { height, width } = film.size;
  // A larger picture of the same shape is as good.
  const holds = Math.abs(width / height - size.width / size.height) < 0.01;
  const found = `Your piece is ${width} × ${height}.`;
  return verdict(holds, holds ? found : `${found} The brief asks for ${size.width} × ${size.height}.`);
};
