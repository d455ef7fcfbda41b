/*
 * Runs edits of a tween's motion path on small scripts and compares the complete text that comes
 * back. Rows that convert keyframes start from three ways of writing them, the others share one
 * script with a two-point path. Edits that must be refused expect the script exactly as it was.
 */
import { expect, test } from 'vitest';
import {
  insertArcWaypoint,
  moveArcWaypoint,
  removeArcWaypoint,
  removeMotionPath,
  setMotionPath,
  updateArcSegment,
} from './writeMotionPath.ts';

/**
 * Two points make one stretch, so 0 is the only valid segment index, and point 1 is already the
 * end that cannot be removed.
 */
const PATH = 'tl.to("#a", { motionPath: { path: [{x: 0, y: 0}, {x: 100, y: 40}] }, duration: 1 });';

// Seconds in a keyframe list add up to the tween's own length: 1 + 3 gives `duration: 4`.
test.each([
  [
    'keyframes become a path, what else they hold stays',
    'tl.to("#a", { keyframes: { "0%": { x: 0, y: 0, opacity: 0 }, "100%": { x: 100, y: 40, opacity: 1 } } });',
    (s: string) => setMotionPath(s, '#a-to-1', {}),
    'tl.to("#a", { motionPath: { path: [{x: 0, y: 0}, {x: 100, y: 40}] }, keyframes: { "0%": { opacity: 0 }, "100%": { opacity: 1 } } });',
  ],
  [
    'a list becomes one of the same length',
    'tl.to("#a", { keyframes: [{ x: 1, y: 1, duration: 1 }, { x: 2, y: 5, duration: 3 }] });',
    (s: string) => setMotionPath(s, '#a-to-1', {}),
    'tl.to("#a", { motionPath: { path: [{x: 1, y: 1}, {x: 2, y: 5}] }, duration: 4 });',
  ],
  [
    'lists of values leave only the others',
    'tl.to("#a", { keyframes: { x: [0, 5], y: [0, 3], opacity: [0, 1] }, duration: 2 });',
    (s: string) => setMotionPath(s, '#a-to-1', {}),
    'tl.to("#a", { motionPath: { path: [{x: 0, y: 0}, {x: 5, y: 3}] }, keyframes: { "0%": { opacity: 0 }, "100%": { opacity: 1 } }, duration: 2 });',
  ],
  ['no path', PATH, (s: string) => removeMotionPath(s, '#a-to-1'), 'tl.to("#a", { x: 100, y: 40, duration: 1 });'],
  [
    'a bend',
    PATH,
    (s: string) => updateArcSegment(s, '#a-to-1', 0, { curviness: 2 }),
    PATH.replace('40}]', '40}], curviness: 2'),
  ],
  ['no such bend', PATH, (s: string) => updateArcSegment(s, '#a-to-1', 1, { curviness: 2 }), PATH],
  [
    'a moved point',
    PATH,
    (s: string) => moveArcWaypoint(s, '#a-to-1', 1, { x: 7, y: 8 }),
    PATH.replace('x: 100, y: 40', 'x: 7, y: 8'),
  ],
  [
    'a new point',
    PATH,
    (s: string) => insertArcWaypoint(s, '#a-to-1', 1, { x: 7, y: 8 }),
    PATH.replace('{x: 100', '{x: 7, y: 8}, {x: 100'),
  ],
  [
    'a point less',
    PATH.replace('{x: 100', '{x: 7, y: 8}, {x: 100'),
    (s: string) => removeArcWaypoint(s, '#a-to-1', 1),
    PATH,
  ],
  ['an end stays', PATH, (s: string) => removeArcWaypoint(s, '#a-to-1', 1), PATH],
])('motion path: %s', (_, before, edit, after) => {
  // The timeline is declared in front of both texts because tweens are located through it; the
  // edit must leave that declaration alone too.
  expect(edit(`const tl = gsap.timeline(); ${before}`)).toBe(`const tl = gsap.timeline(); ${after}`);
});
