/*
 * Checks small pieces of the runtime one at a time: rounding to frames, drift of sound, tracking
 * of canvases, audio groups and the visibility of a page. They need a DOM, and two of the tests
 * work on shared objects: one replaces a canvas prototype method and puts it back, the other uses
 * the window of an iframe.
 */
import { expect, test, vi } from 'vitest';
import { acceleratedCanvasTrackerSource } from './acceleratedCanvases.ts';
import { compilePage } from '../compile/compilePage.ts';
import { createDriftCorrection } from './drift.ts';
import { keepSeen } from './filmClock.ts';
import { createGSAPFrameAdapter } from './frameAdapter.ts';
import { groupOf } from './mediaClips.ts';
import { quantizeSeekTime } from './mediaElementTime.ts';

// The film lasts 5.99 s. At 30 fps that is 179.7 frames, so a seek to 6 ends at frame 179; at 24
// fps it is 143.76, so one to 9 ends at 143.
test.each([
  { why: 'noise just below a frame is that frame', seconds: 2.0333333, fps: 30, frame: 61 },
  { why: 'between two frames the earlier one shows', seconds: 2.05, fps: 30, frame: 61 },
  { why: 'the end shows the last frame, not an empty stage', seconds: 6, fps: 30, frame: 179 },
  { why: 'a film that ends within a frame shows that frame', seconds: 9, fps: 24, frame: 143 },
  { why: 'before the start', seconds: -1, fps: 30, frame: 0 },
  { why: 'no number', seconds: NaN, fps: 30, frame: 0 },
])('a seek lands on a frame of the film: $why', ({ seconds, fps, frame }) => {
  expect(quantizeSeekTime(seconds, fps, 5.99)).toBeCloseTo(frame / fps, 9);
});

// A begun frame counts as a whole one: 2.51 s at 30 fps is 75.3 frames, which makes 76.
test.each([
  [2.5, 75],
  [2.51, 76],
  [0, 0],
  [NaN, 0],
])('a timeline of %d s has %d frames, and none before its start', (seconds, frames) => {
  const seek = vi.fn();
  const adapter = createGSAPFrameAdapter({ fps: 30, timeline: { duration: () => seconds, seek } });
  expect(adapter.getDurationFrames()).toBe(frames);
  for (const frame of [-5, NaN]) adapter.seekFrame(frame);
  expect(seek.mock.calls).toEqual([
    [0, false],
    [0, false],
  ]);
});

test('sound that has fallen behind is hurried, and sought only once while a seek has not held', () => {
  const { correct } = createDriftCorrection();
  const answers = [0.01, 0.03, 0.01, 0.004, 0.3, 0.3, 0.7, -0.03].map((drift) => correct(drift, 1, true));
  expect(answers.map(({ rate, seek }) => (seek ? 'seek' : rate))).toEqual([
    1,
    1.02,
    1.02,
    1,
    'seek',
    1.02,
    'seek',
    0.98,
  ]);
});

// Two per cent, as above, would make 12.24 of 12. With `false` as the last argument the pull is
// stronger, and the result stops at 16 or at 1/16.
test.each([
  [0.1, -0.2, 1 / 16],
  [12, 0.2, 16],
])('a medium at %d times its speed and %d s behind gets a speed that the browser takes', (rate, drift, wanted) => {
  expect(createDriftCorrection().correct(drift, rate, false).rate).toBe(wanted);
});

test('only canvases with an accelerated context are tracked, however often the tracker runs', () => {
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = ((kind: string) => (kind === 'webgl' ? null : {})) as typeof getContext;
  acceleratedCanvasTrackerSource();
  const wrapped = HTMLCanvasElement.prototype.getContext;
  acceleratedCanvasTrackerSource();
  expect(HTMLCanvasElement.prototype.getContext).toBe(wrapped);

  const tracked = (window as unknown as { __vnaAcceleratedCanvases: WeakSet<object> }).__vnaAcceleratedCanvases;
  const isTracked = (kind: string) => {
    const canvas = document.createElement('canvas');
    canvas.getContext(kind);
    return tracked.has(canvas);
  };
  expect(['2d', 'webgl', 'webgl2'].map(isTracked)).toEqual([false, false, true]);
  // The prototype is shared by the whole test page, so the method goes back for the tests that
  // follow.
  HTMLCanvasElement.prototype.getContext = getContext;
});

// Animation libraries pause in a page that is not seen, and are late ever after.
test('the sounds of a scene go through its own group, which the film may have the name of too', async () => {
  // Both groups have the id `voices`, so a lookup by id alone could not tell them apart; the
  // volumes 0.2 and 0.8 show which one was found.
  const voice = (id: string) => `<audio id="${id}" data-audio-group="voices"></audio>`;
  const group = (volume: number) => `<vna-audio-group id="voices" data-volume="${volume}"></vna-audio-group>`;
  const scene = `<body><div data-composition-id="talk" data-duration="3">${voice('own')}</div>${group(0.2)}</body>`;
  const film = `<div data-composition-id="main"><i data-composition-src="talk.html"></i>${voice('film')}</div>${group(0.8)}`;
  const { html } = await compilePage(film, { readText: async () => scene }, { runtimeScript: '' });
  const page = new DOMParser().parseFromString(html, 'text/html');
  const volumeOf = (id: string) => groupOf(page.getElementById(id)!)?.getAttribute('data-volume');
  expect([volumeOf('own'), volumeOf('film')]).toEqual(['0.2', '0.8']);
});

test('a film does not notice that nobody looks at its page', () => {
  // An iframe has a window and prototypes of its own, so what `keepSeen` changes there does not
  // reach the test page.
  const frame = document.createElement('iframe');
  document.body.append(frame);
  const page = frame.contentWindow as Window & typeof globalThis;
  keepSeen(page);
  const heard = vi.fn();
  page.document.addEventListener('visibilitychange', heard);
  page.document.dispatchEvent(new page.Event('visibilitychange', { bubbles: true }));
  expect([heard.mock.calls.length, page.document.hidden]).toEqual([0, false]);
  frame.remove();
});
