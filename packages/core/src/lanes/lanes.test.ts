/*
 * Checks lanes from their JSON text to the values and times read from them, and the timing of
 * elements tied to words. One ramp serves the lane and speed cases: its value is read directly,
 * then taken as a playing speed, summed into source time, turned back and cut. The last cases cut
 * a lane between two points and look at the value where the rest begins.
 */
import { expect, test } from 'vitest';
import { resolveTimings } from './anchoredTiming.ts';
import { laneValueAt, parseAutomationFile } from './automation.ts';
import { laneAfter, shiftRateLane, sourceTimeAt, timeAtSourceTime } from './rateLane.ts';

test.each([
  ['{', /^Automation is not valid JSON: /],
  ['3', 'Automation must be a JSON object.'],
  ['{"version":2}', 'Unsupported automation version: 2'],
  ['{"version":1}', 'Automation is missing a `lanes` array.'],
  ['{"version":1,"lanes":[{"target":"volume","points":[]},{"target":"rate"}]}', 'Lane 1 is missing a `points` array.'],
  ['{"version":1,"lanes":[{"target":"pitch","points":[]}]}', 'Lane 0 has an unreadable target: pitch'],
])('automation %s is refused', (text, message) => {
  expect(() => parseAutomationFile(text)).toThrow(message);
});

/**
 * A curve of 0.5 gives the power 4 ** 0.5 = 2, so at second 2, half way, the value is 1 + 3 * 0.25
 * = 1.75.
 */
const RAMP = {
  points: [
    { t: 1, v: 1, curve: 0.5 },
    { t: 3, v: 4 },
  ],
};

test('a lane holds its ends, and curves between', () => {
  expect([0, 1, 3, 9].map((time) => laneValueAt(RAMP, time))).toEqual([1, 1, 4, 4]);
  // `viaX` names the time at which half the way is done, so 0.2 must give 5 of 10.
  expect(
    laneValueAt(
      {
        points: [
          { t: 0, v: 0, viaX: 0.2 },
          { t: 1, v: 10 },
        ],
      },
      0.2,
    ),
  ).toBeCloseTo(5);
});

test('a speed that changes plays each second of the file once, forwards and back', () => {
  expect(sourceTimeAt({ points: [{ t: 0, v: 2 }] }, 3)).toBeCloseTo(6);
  for (const time of [0.5, 1.7, 2.9, 5]) expect(timeAtSourceTime(RAMP, sourceTimeAt(RAMP, time))).toBeCloseTo(time, 6);
});

test('what is left of a speed lane plays on as the whole one did', () => {
  expect(shiftRateLane(RAMP, 0)).toBe(RAMP);
  // A cut after the last point leaves one point with the value held there.
  expect(shiftRateLane(RAMP, 5)).toEqual({ points: [{ t: 0, v: 4 }] });
  const rest = shiftRateLane(RAMP, 2);
  // Source time is counted from the cut, as the rest starts its own clock at 0.
  const whole = (time: number) => sourceTimeAt(RAMP, 2 + time) - sourceTimeAt(RAMP, 2);
  for (const time of [0.3, 0.9, 4]) expect(sourceTimeAt(rest, time)).toBeCloseTo(whole(time), 2);
});

test('an element that comes with a word leaves no earlier than it can', () => {
  // The slot has 1 second left after the word at 4, but entering and leaving take 2. The hold
  // stops at 0 and the exit falls at 6, past the slot's end.
  const anchor = { vnaId: 'a', wordIndex: 3, enterDuration: 1, exitDuration: 1, slotEnd: 5 };
  const timings = resolveTimings({
    elements: [
      { vnaId: 'a', start: 0, duration: 0 },
      { vnaId: 'b', start: 1, duration: 2 },
    ],
    wordTimings: [{ index: 3, start: 4 }],
    anchors: [anchor],
  });
  expect(Object.fromEntries(timings)).toEqual({
    a: { enterAt: 4, exitAt: 6, holdDuration: 0 },
    b: { enterAt: 1, exitAt: 3, holdDuration: 0 },
  });
});

// Frequency and `q` go by ratio, so the middle of 100 and 10,000 is 1000; gain and volume go
// evenly, to 5050.
test.each([
  ['node:a:frequency', 1000],
  ['node:a:q', 1000],
  ['node:a:gain', 5050],
  ['volume', 5050],
])('the second half of a cut takes up its %s lane where the first left it', (target, v) => {
  const points = [
    { t: 0, v: 100 },
    { t: 2, v: 10_000 },
  ];
  expect(laneAfter({ target, points }, 1).points[0]).toEqual({ t: 0, v });
});
