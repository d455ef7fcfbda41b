/*
 * Tests which links and page moves the window guard lets through, and where a window is placed
 * from saved bounds. The guard runs on a clock that the tests move by hand, and the addresses that
 * would go to the browser are collected in a list. The placement tests run saved text through
 * parsing and placing together, against one display.
 */
import type { PageInput } from '@vantora/shell/types.ts';
import { expect, test } from 'vitest';
import { parseBounds, placeWindow } from './windowBounds.ts';
import { keepToAppOrigin } from './windowGuard.ts';

const press: PageInput = { type: 'mouseDown', button: 'left' };
const community = 'https://community.example/join';

/**
 * Each call makes a new guard, so no press or pause carries over from one test to the next.
 */
function guarded() {
  const opened: string[] = [];
  let time = 10_000;
  const guard = keepToAppOrigin({
    origin: 'http://studio.localhost',
    openOutside: (address) => opened.push(address),
    communityLinks: [community],
    now: () => time,
  });
  return { opened, guard, wait: (ms: number) => (time += ms) };
}

// A press counts for 1000 ms, so 900 passes and 1100 does not. The last two rows have a valid
// press and fail by their scheme alone.
test.each<{ why: string; input?: PageInput; afterMs?: number; url?: string; leaves: boolean }>([
  { why: 'a press a moment ago', input: press, afterMs: 900, leaves: true },
  { why: 'a press that is long ago', input: press, afterMs: 1100, leaves: false },
  { why: 'no press: a script did it', leaves: false },
  { why: 'Enter on a link', input: { type: 'rawKeyDown', key: 'Enter' }, leaves: true },
  { why: 'Enter held down', input: { type: 'rawKeyDown', key: 'Enter', repeat: true }, leaves: false },
  { why: 'typing', input: { type: 'rawKeyDown', key: 'a' }, leaves: false },
  { why: 'an address without a lock', input: press, url: 'http://example.com/', leaves: false },
  { why: 'a program', input: press, url: 'steam://run/1', leaves: false },
])('a link leaves or not: $why', ({ input, afterMs = 0, url = 'https://example.com/', leaves }) => {
  const { opened, guard, wait } = guarded();
  if (input) guard.input!(input);
  wait(afterMs);
  // Navigating the page itself to a foreign address already tries to open it outside, and uses the
  // press up.
  expect(guard.navigate!({ url }), 'the page itself stays').toBe(false);
  // The second try with the same press must add nothing, so the list holds one address at most.
  guard.newWindow!(url);
  expect(opened, 'one press opens one link').toEqual(leaves ? [url] : []);
});

test('community links need no press, but a pause', () => {
  const { opened, guard, wait } = guarded();
  // The calls come at 0, 2000 and 3000 ms. The second falls within the pause of 3000 and does not
  // restart it, so the third opens.
  for (const ms of [0, 2000, 1000]) {
    wait(ms);
    guard.newWindow!(community);
  }
  expect(opened).toHaveLength(2);
});

test('the page moves within the app, and a project frame within its project', () => {
  const { guard } = guarded();
  const goes = (url: string, frameId?: string) => guard.navigate!({ url, ...(frameId && { frameId }) });
  expect(goes('http://studio.localhost/?project=1')).toBe(true);
  // The first address ties the frame to its host. After that another project's host is refused,
  // and so is an ordinary web address.
  expect([
    goes('http://one.page.localhost/', 'frame'),
    goes('http://one.page.localhost/next.html', 'frame'),
    goes('http://two.page.localhost/', 'frame'),
    goes('https://example.com/', 'frame'),
  ]).toEqual([true, true, false, false]);
});

/**
 * The work area starts 40 below the top, so a test can tell whether it or the full bounds were
 * used.
 */
const display = {
  bounds: { left: 0, top: 0, width: 1600, height: 1000 },
  workArea: { left: 0, top: 40, width: 1600, height: 960 },
  primary: true,
};

// First launch takes 0.85 of 1600 by 960, which is 1360 by 816, and centres it: left 240 / 2 =
// 120, top 40 + 144 / 2 = 112. For the display that is gone, left is held at 1600 - 1000 = 600.
// For the smaller one, the width is cut to 1600, the height of 400 is raised to 600, and the
// corner moves to 0, 40.
test.each([
  {
    why: 'first launch: most of the display, in its middle',
    saved: '',
    place: { left: 120, top: 112, width: 1360, height: 816 },
  },
  {
    why: 'where it was',
    saved: '{"x":100,"y":90,"width":1000,"height":700}',
    place: { left: 100, top: 90, width: 1000, height: 700 },
  },
  {
    why: 'a display that is gone',
    saved: '{"x":4000,"y":90,"width":1000,"height":700}',
    place: { left: 600, top: 90, width: 1000, height: 700 },
  },
  {
    why: 'a display that is smaller now',
    saved: '{"x":-50,"y":0,"width":3000,"height":400}',
    place: { left: 0, top: 40, width: 1600, height: 600 },
  },
  {
    why: 'a damaged file counts as none',
    saved: '{"x":1,"y":2,"width":null,"height":3}',
    place: { left: 120, top: 112, width: 1360, height: 816 },
  },
])('$why', ({ saved, place }) => {
  expect(placeWindow(parseBounds(saved), [display])).toEqual(place);
});
