import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import type { Player } from '../../player/player.ts';
import { handbackStretch } from './buildState.ts';

/** Plays a stretch of the finished film once the page is in view. It is over when that has played, or the person takes over. */
export async function handBack(player: Player, status: OnboardingStatus, signal: AbortSignal): Promise<void> {
  while (document.hidden && !signal.aborted) {
    await new Promise((seen) => document.addEventListener('visibilitychange', seen, { once: true }));
  }
  const { at, duration, playing } = player.store.getState();
  const stretch = handbackStretch(status, duration);
  if (!stretch || playing || at === 'empty' || signal.aborted) return;
  player.visit(stretch.start);
  player.play();
  const beganAt = performance.now();
  if (!player.store.getState().playing) return;

  await new Promise<void>((resolve) => {
    let isOver = false;
    const stops: (() => void)[] = [];
    const finish = () => {
      isOver = true;
      for (const stop of stops) stop();
      resolve();
    };
    signal.addEventListener('abort', finish, { once: true });
    stops.push(
      player.store.subscribe((now) => {
        if (now.playing || isOver) return;
        const seconds = ((performance.now() - beganAt) / 1000).toFixed(2);
        if (player.playhead.time() < duration) {
          console.warn(`[handback] the film paused ${seconds} s after Zibbo's click, page ${document.visibilityState}`);
        }
        finish();
      }),
      player.playhead.follow((time) => {
        if (time < stretch.end || isOver) return;
        finish();
        player.pause();
      }),
    );
    if (isOver) finish();
  });
}
