/*
 * Runs followBuild against a real player whose events the test sends itself, and a stubbed
 * desktop. Reloads and reports to the app are noted in `calls` in the order they happen, which is
 * what the tests compare.
 */
import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { createFilmEvents } from '../../player/filmEvents.ts';
import { createPlayer } from '../../player/player.ts';
import { useFirstVideo } from '../../studio/buildState.ts';
import { followBuild } from './followBuild.ts';
import type { PressPlay } from './handBack.ts';

afterEach(() => void vi.unstubAllGlobals());
const sections = ['a', 'b', 'c'].map((name, at) => ({ name, start: at * 4, duration: 4 }));

function build(pressPlay?: PressPlay) {
  const calls: string[] = [];
  const note = (name: string) => async () => void calls.push(name);
  // Does nothing until followBuild subscribes and onEvent swaps in its listener, so `tell` works
  // only after that.
  let hear = (_status: OnboardingStatus) => {};
  const onEvent = (listener: typeof hear) => ((hear = listener), () => {});
  vi.stubGlobal('desktop', {
    onboarding: { onEvent, status: async () => [], replayReady: note('ready'), handbackDone: note('done') },
  });
  const events = createFilmEvents();
  const player = { ...createPlayer(), on: events.on };
  // handBack gives up at once on an 'empty' player. The 12 seconds are the three sections of 4.
  player.store.setState({ at: 'painted', duration: 12 });
  const stop = followBuild({ path: '/first', player, picture: { reload: () => void calls.push('load') } }, pressPlay);
  function tell(status: OnboardingStatus) {
    // The status goes first: it sets what is due, and the timeline-ready after it carries that
    // out.
    hear({ projectPath: '/first', sections, ...status });
    events.tell({ source: 'vna-preview', type: 'timeline-ready', duration: 12, assetsReady: true });
  }
  return { calls, player, tell, stop };
}

test('each section is shown as it lands, and the finished film plays a stretch before it is handed back', async () => {
  const { calls, player, tell, stop } = build();
  tell({ state: 'running', replay: 'ready' });
  tell({ state: 'running', replay: 'ready', mountedNames: ['a', 'b'] });
  tell({ state: 'running', replay: 'ready', mountedNames: ['a', 'b'], current: 'c' });
  // Section b starts at 4 and lasts 4, so its middle is 6. The third status has the same newest
  // name and loads nothing.
  expect([calls, player.playhead.time()]).toEqual([['load', 'ready', 'load'], 6]);

  tell({ state: 'done', replay: 'ready' });
  // Nothing is awaited before this check: the seek to 0 and the play happen within the
  // timeline-ready call itself.
  expect([useFirstVideo.getState().phase, player.store.getState().playing, player.playhead.time()]).toEqual([
    'handback',
    true,
    0,
  ]);
  // Jumps ahead instead of waiting for the stretch to play in real time.
  player.playhead.place(8, 0);
  await expect.poll(() => calls.at(-1)).toBe('done');
  expect([useFirstVideo.getState().phase, player.store.getState().playing]).toEqual(['idle', false]);
  // Also clears the shared store, without which the next test would begin with an earlier status.
  stop();
});

test('a guide who finds nobody looking tries again when the page is back, and one who gives up holds nothing up', async () => {
  const pressPlay = vi.fn<PressPlay>().mockResolvedValueOnce('away').mockResolvedValueOnce('gave-up');
  const { calls, tell, stop } = build(pressPlay);
  tell({ state: 'running' });
  tell({ state: 'done' });
  // Lets handBack take in 'away' and start listening; an event sent sooner would be missed.
  await new Promise((later) => setTimeout(later));
  expect(calls).toEqual(['load']);
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => calls).toEqual(['load', 'done']);
  stop();
});

test('a first video that was finished before it is opened is not played again, and leaving a handback reports nothing', async () => {
  const { calls, player, tell, stop } = build();
  tell({ state: 'done' });
  expect(player.store.getState().playing).toBe(false);
  tell({ state: 'running' });
  tell({ state: 'done' });
  stop();
  await Promise.resolve();
  // This 'done' comes from the first status, met with none before it. The second ending adds only
  // its load, as `stop` aborts the handback before it reports.
  expect(calls).toEqual(['done', 'load']);
});
