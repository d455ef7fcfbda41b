import type { RenderEventCode } from '@vantora/studio-contracts/exports/toolLines.ts';

const tickMs = 5000;
const allowedMs = { prepare: 5 * 60_000, upload: 3 * 60_000 };
/** A tick that comes this late was slept through. */
const sleepMs = 4 * tickMs;

const words = {
  prepare: 'Getting the project ready for the cloud stopped making progress. Try again, or export on this computer.',
  upload:
    'The upload to the cloud stopped making progress. Check your internet connection, or export on this computer.',
};

/** Tells when a cloud render stands still before it was ordered. From then on it may be charged, and is never given up here. */
export function watchCloud(onStall: (sentence: string) => void) {
  let mode: keyof typeof allowedMs = 'prepare';
  let heardAt = Date.now();
  let tickedAt = heardAt;
  const timer = setInterval(() => {
    const now = Date.now();
    if (now - tickedAt > sleepMs) heardAt += now - Math.max(tickedAt, heardAt);
    tickedAt = now;
    if (now - heardAt < allowedMs[mode]) return;
    clearInterval(timer);
    onStall(words[mode]);
  }, tickMs).unref();

  return {
    beat(step: RenderEventCode) {
      heardAt = Date.now();
      if (step === 'upload') mode = 'upload';
      else if (step !== 'pack') clearInterval(timer);
    },
    pause: () => {},
    stop: () => clearInterval(timer),
  };
}
