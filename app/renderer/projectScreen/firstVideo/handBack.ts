import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { Player } from '../../player/player.ts';
import { handbackStretch } from '../../studio/buildState.ts';

/** Gets the film going, by calling `play` in the end. `away`: nobody looks at the page. */
export type PressPlay = (play: () => void, signal: AbortSignal) => Promise<'pressed' | 'away' | 'gave-up'>;

const pressAtOnce: PressPlay = async (play) => {
  if (document.hidden) return 'away';
  play();
  return 'pressed';
};

/** Plays a stretch of the finished film once the page is in view. It is over when that has played, or the person takes over. */
export async function handBack(
  player: Player,
  status: OnboardingStatus,
  signal: AbortSignal,
  pressPlay = pressAtOnce,
): Promise<void> {
  const { at, duration, playing } = player.store.getState();
  const stretch = handbackStretch(status, duration);
  if (!stretch || playing || at === 'empty' || signal.aborted) return;
  player.visit(stretch.start);
  let answer = await pressPlay(player.play, signal);
  while (answer === 'away' && (await backInView(signal))) answer = await pressPlay(player.play, signal);
  if (answer === 'pressed' && player.store.getState().playing && !signal.aborted)
    await playUntil(player, stretch.end, signal);
}

/** False where the wait was given up. */
async function backInView(signal: AbortSignal): Promise<boolean> {
  if (signal.aborted) return false;
  await new Promise((seen) => {
    document.addEventListener('visibilitychange', seen, { once: true, signal });
    signal.addEventListener('abort', seen, { once: true });
  });
  return !signal.aborted;
}

async function playUntil(player: Player, end: Seconds, signal: AbortSignal): Promise<void> {
  const beganAt = performance.now();
  const stops: (() => void)[] = [];
  const how = await new Promise<'played' | 'paused' | 'left'>((resolve) => {
    signal.addEventListener('abort', () => resolve('left'), { once: true });
    stops.push(
      player.store.subscribe(({ playing }) => playing || resolve('paused')),
      // Whoever seeks and plays on has taken over.
      player.onSeek((byPerson) => byPerson && resolve('left')),
      player.playhead.follow((time) => time >= end && resolve('played')),
    );
  });
  for (const stop of stops) stop();
  if (how === 'played') player.pause();
  if (how !== 'paused' || player.playhead.time() >= player.store.getState().duration) return;
  const seconds = ((performance.now() - beganAt) / 1000).toFixed(2);
  console.warn(`[handback] the film paused ${seconds} s after Zibbo's click, page ${document.visibilityState}`);
}
