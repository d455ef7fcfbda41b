/*
 * Decides what moves in the frame and has it reported to the parent. A still page shows its end
 * state; otherwise steps go before a video, and with neither of them nothing starts. followVideo
 * turns the video's events into progress and done, and pauses it while Home holds the banner.
 */
import { playDemo, showDone, stepsOf } from './demo.ts';
import { type Relays, tell } from './relays.ts';

/** What the banner's turn is for: its demo, or the play-through of its video. A still copy moves nothing. */
export function startRun(relays: Relays): void {
  const steps = stepsOf(document);
  const isStill = 'still' in document.documentElement.dataset || matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (isStill) {
    showDone(steps);
    for (const video of document.querySelectorAll('video')) {
      // Pausing alone would not keep a video that is still loading from starting by itself later.
      video.autoplay = false;
      video.pause();
    }
    return;
  }
  const video = document.querySelector<HTMLVideoElement>('video[data-progress]');
  if (steps.length > 0) void playDemo(steps, relays);
  else if (video) followVideo(video, relays.onHold);
}

function followVideo(video: HTMLVideoElement, onHold: Relays['onHold']) {
  for (const event of ['playing', 'pause', 'waiting', 'seeked', 'ratechange'] as const) {
    video.addEventListener(event, () => {
      const { currentTime, duration, paused, playbackRate } = video;
      if (!Number.isFinite(duration) || duration <= 0) return;
      const stands = paused || event === 'pause' || event === 'waiting';
      // At 5 of 20 seconds 15 000 ms are left, at double speed 7 500.
      const ms = stands ? 0 : ((duration - currentTime) * 1000) / (playbackRate || 1);
      tell('progress', { share: currentTime / duration, ms });
    });
  }
  video.addEventListener('ended', () => {
    tell('done');
    // A banner that stays begins again.
    video.currentTime = 0;
    void video.play().catch(() => {});
  });
  let wasPlaying = false;
  let isHeld = false;
  onHold((held) => {
    // A repeated hold would otherwise find the video paused by the first one and forget that it
    // was playing.
    if (held === isHeld) return;
    isHeld = held;
    if (held) {
      wasPlaying = !video.paused;
      video.pause();
    } else if (wasPlaying) void video.play().catch(() => {});
  });
}
