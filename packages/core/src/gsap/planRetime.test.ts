/*
 * Compares one script with changed copies of it: a plan where only times differ, null where a
 * value or the number of tweens does.
 */
import { expect, test } from 'vitest';
import { planRetime } from './planRetime.ts';

/**
 * `first` is where the first tween starts and `second` is how long the second lasts, which begins
 * at 4 in every copy.
 */
const script = (first: string, second: string) => `
const tl = gsap.timeline({ paused: true });
tl.from("#title", { y: 40, duration: 1 }, ${first});
tl.to("#title", { opacity: 0, duration: ${second} }, 4);
window.__timelines["film"] = tl;`;

test.each([
  {
    why: 'a tween that moved is named with both of its times',
    after: script('2', '0.5'),
    plan: [{ selector: '#title', wasStart: 1, wasDuration: 1, start: 2, duration: 1 }],
  },
  {
    why: 'a longer tween too',
    after: script('1', '0.8'),
    plan: [{ selector: '#title', wasStart: 4, wasDuration: 0.5, start: 4, duration: 0.8 }],
  },
  { why: 'another value is no matter of time', after: script('2', '0.5').replace('y: 40', 'y: 50'), plan: null },
  {
    why: 'nor is a tween more',
    after: `${script('1', '0.5')}\ntl.to("#title", { x: 1, duration: 1 }, 0);`,
    plan: null,
  },
])('$why', ({ after, plan }) => {
  // The old script has 1 and 0.5 throughout, so unchanged tweens stay out of the plan.
  expect(planRetime(script('1', '0.5'), after)).toEqual(plan);
});
