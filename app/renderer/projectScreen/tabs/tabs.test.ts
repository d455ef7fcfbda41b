/*
 * Checks the rules behind the preview tabs: how clips gather in grids, which tabs an original
 * makes visible, how a deleted scene leads out, and how the walk, the narrow row and the player
 * reckon. Most of these are plain functions from one state to the next, so the tests feed them
 * small literals. The scene test needs stubbed globals and a hand-made film instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Film } from '../../studio/film.ts';
import { createClipTabPlayer } from '../../studio/tabs/clipTabPlayer.ts';
import { fitTabs } from './fitTabs.ts';
import { chooseTabs, followStageTabs } from '../../studio/tabs/stageTabs.ts';
import { noteStep, takeStep } from './tabSteps.ts';
import {
  addClipsToTabs,
  noVideoTabs,
  showClipInTabs,
  takeClipOut,
  type VideoTabs,
} from '../../studio/tabs/videoTabs.ts';

// Takes the stubbed `desktop` and `fetch` away again, so they don't leak into the tests that
// follow.
afterEach(() => vi.unstubAllGlobals());

/**
 * One clip per letter: 'ab' gives two clips whose path and label are 'a' and 'b'.
 */
const clips = (names: string) => names.split('').map((path) => ({ path, label: path }));
/**
 * Writes each tab as a short string: its clips in order, the audible one in capitals, and a star
 * on the shown tab. 'Ef*' is a shown tab with e and f, of which e is heard.
 */
const told = ({ tabs, shown }: VideoTabs) =>
  tabs.map(
    (tab) =>
      tab.clips.map(({ path }) => (path === tab.audible ? path.toUpperCase() : path)).join('') +
      (tab.id === shown ? '*' : ''),
  );

test('a grid takes four clips, each once, and the rest open tabs of their own', () => {
  const grid = addClipsToTabs(noVideoTabs, null, clips('ab'));
  // b is in the grid already and the second c is a repeat, so c and d fill it up to four. e and f
  // then open a second tab, which becomes the shown one.
  expect(told(addClipsToTabs(grid, grid.shown, clips('bccdef')))).toEqual(['Abcd', 'Ef*']);
  // Taking out the audible clip passes the sound on to b; taking out the last clip removes the tab
  // as well.
  expect(told(takeClipOut(grid, 'a'))).toEqual(['B*']);
  expect(takeClipOut(takeClipOut(grid, 'a'), 'b')).toMatchObject({ tabs: [], shown: null });
});

test('single clips share one tab, and leave grids alone', () => {
  const grid = addClipsToTabs(noVideoTabs, null, clips('ab'));
  // c opens a tab beside the grid, and d then replaces c in it.
  expect(told(clips('cd').reduce(showClipInTabs, grid))).toEqual(['Ab', 'D*']);
});

test.each([
  { built: false, picked: null, visible: ['preview'], covered: true },
  { built: true, picked: null, visible: ['preview', 'original'], covered: false },
  { built: true, picked: 'original', visible: ['preview', 'original'], covered: true },
])('an original, built: $built, picked: $picked', ({ built, picked, visible, covered }) => {
  const tabs = {
    scenes: [],
    videos: noVideoTabs,
    kinds: [],
    dotted: [],
    original: { clip: 'a.mp4', label: 'A', built },
    picked,
  };
  expect(chooseTabs(tabs, undefined)).toMatchObject({ visible, covered, onStage: covered });
});

test.each([
  { gone: 'inner.html', level: 1 },
  { gone: 'scene.html', level: 0 },
])('who looks into $gone when its file is deleted is led out to level $level', async ({ gone, level }) => {
  const goTo = vi.fn();
  let isThere = true;
  // Stands in until followStageTabs subscribes; the `desktop` stub then puts the real listener
  // here, so the test can report changes itself.
  let tell = (_change: object) => {};
  const unheard = () => () => {};
  vi.stubGlobal('desktop', { watcher: { onChange: (listener: typeof tell) => ((tell = listener), () => {}) } });
  vi.stubGlobal('fetch', async (address: string) => Response.json({ missing: !isThere && address.includes(gone) }));
  const scenes = ['scene.html', 'inner.html'].map((path) => ({ path, label: path, start: 0 }));
  const store = { getState: () => ({ scenes }), subscribe: unheard };
  const player = { store: { subscribe: unheard }, onSeek: unheard };
  const stop = followStageTabs({ id: '1', path: '/film', goTo, store, player } as unknown as Film);

  isThere = false;
  // Both files are reported as changed, so it is the answer of `fetch` that tells which one is
  // gone. The expected level is that file's index among the scenes.
  tell({ projectPath: '/film', files: ['scene.html', 'inner.html'] });
  await vi.waitFor(() => expect(goTo.mock.calls).toEqual([[level]]), 60_000);
  stop();
});

test('a step back passes over a tab that was closed, and a new tab ends the way forward', () => {
  const walk = ['b', 'c'].reduce(noteStep, { steps: ['a'], at: 0 });
  // The walk stands at c, index 2. b is no longer open, so the step lands on a, index 0.
  const back = takeStep(walk, -1, ['a', 'c'])!;
  expect([back.at, takeStep(back, -1, ['a', 'c'])]).toEqual([0, null]);
  expect(noteStep(back, 'd').steps).toEqual(['a', 'd']);
});

test('a narrow row keeps the shown tab', () => {
  // The labels take 57.5, 57.5 and 70.5 pixels, 185.5 together, which is over 100. The menu button
  // leaves 28, too little for another tab, yet the shown one stays although it is wider than that.
  const [inSight, rest] = fitTabs(
    ['one', 'two', 'three'].map((id) => ({ id, label: id })),
    100,
    'three',
  );
  expect([inSight.map(({ id }) => id), rest.length]).toEqual([['three'], 2]);
});

test.each([
  { loop: true, times: [3, 7] },
  { loop: false, times: [4, 7] },
])('clips of 4 and 10 seconds at 7, looping: $loop', ({ loop, times }) => {
  const player = createClipTabPlayer();
  const videos = [4, 10].map((duration) => ({
    duration,
    loop,
    currentTime: 0,
    paused: true,
    muted: true,
    seeking: false,
    playbackRate: 1,
    // Has to return a promise, since the player calls `catch` on the result.
    play: async () => {},
    pause() {},
  }));
  videos.forEach(player.join);
  player.seek(7);
  // At 7 seconds the clip of 4 stands at 7 % 4 = 3 when looping, and at its end, 4, when not. The
  // longest clip gives the duration.
  expect([videos.map(({ currentTime }) => currentTime), player.read().duration]).toEqual([times, 10]);

  // The short one has come late.
  for (const video of videos) Object.assign(video, { paused: false, currentTime: video.duration / 4 });
  player.keepInStep();
  expect(videos[0]!.currentTime).toBe(2.5);
});
