import type { PlaybackHealth } from '@vantora/studio-contracts/preview/health.ts';
import { createHealth } from './health.ts';
import { realTime } from './realTime.ts';
import type { RuntimeState } from './state.ts';
import { createTransportClock } from './transportClock.ts';

/** How long a stretch is by which playing is judged. */
const HEALTH_MS = 3_000;

interface Parts {
  state: RuntimeState;
  media: {
    isWaiting: (time: number, now: number) => boolean;
    leaderTime: (time: number) => number | undefined;
  };
  duration: () => number;
  /** Before the first frame. */
  begin: () => void;
  /** Calls back when the frame is drawn; no other begins before that. */
  show: (time: number, shown: () => void) => void;
  /** The film stands still at the present moment. */
  stand: () => void;
  postState: () => void;
  tellHealth: (reading: PlaybackHealth) => void;
}

/** Moves the film with the time that passes, and with its sound. */
export function createPlaying({ state, media, duration, begin, show, stand, postState, tellHealth }: Parts) {
  const clock = createTransportClock(realTime.now);
  const health = createHealth();
  let frameRequest = 0;
  let isDrawing = false;

  const draw = () => {
    if (isDrawing) return;
    isDrawing = true;
    show(state.currentTime, () => {
      isDrawing = false;
      health.drawn();
    });
  };

  const judge = (now: number) => {
    const reading = health.reading(media.leaderTime(state.currentTime) === undefined ? 'monotonic' : 'audio');
    if (reading) tellHealth(reading);
    health.begin(now);
  };

  const tick = (now: number) => {
    if (!state.isPlaying || state.tornDown) return;
    frameRequest = realTime.requestAnimationFrame(tick);
    const waiting = media.isWaiting(state.currentTime, now);
    if (waiting) clock.start(state.currentTime, state.playbackRate);
    else {
      const sound = media.leaderTime(clock.seconds());
      if (sound !== undefined) clock.leanTowards(sound);
      state.currentTime = clock.seconds();
    }
    if (health.frame(now, waiting) > HEALTH_MS) judge(now);
    if (duration() > 0 && state.currentTime >= duration()) {
      state.currentTime = duration();
      return pause();
    }
    draw();
    // Told now if the next frame of the screen would be later than the page may wait for word.
    if (now + 1000 / 60 - state.bridgeLastPostedAt >= state.bridgeMaxPostIntervalMs) postState();
  };

  const stop = () => {
    state.isPlaying = false;
    realTime.cancelAnimationFrame(frameRequest);
  };

  function pause() {
    const wasPlaying = state.isPlaying;
    stop();
    stand();
    if (wasPlaying) judge(realTime.now());
  }

  return {
    play() {
      if (state.isPlaying) return;
      begin();
      if (duration() > 0 && state.currentTime >= duration() - 0.5 / state.canonicalFps) state.currentTime = 0;
      state.isPlaying = true;
      clock.start(state.currentTime, state.playbackRate);
      health.begin(realTime.now());
      draw();
      frameRequest = realTime.requestAnimationFrame(tick);
      postState();
    },
    pause,
    /** Without a last picture. */
    stop,
    setRate(rate: number) {
      if (!(rate > 0)) return;
      state.playbackRate = rate;
      clock.start(state.currentTime, rate);
    },
  };
}
