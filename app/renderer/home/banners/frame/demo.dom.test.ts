/*
 * Checks how steps are read from a page, and the numbers that the guide's flight rests on.
 */
import { expect, test } from 'vitest';
import { stepsOf } from './demo.ts';
import { along, arcBetween, glideMs, glideShare } from './glide.ts';

test('steps go by their number, and none waits for longer than a banner may be silent', () => {
  const page = document.createElement('div');
  // The waits 60000, abc and -5 become 15 000, 0 and 0. Sorted as text, 10 would come before 2.
  page.innerHTML = `<i data-zibbo-step="10" data-zibbo-wait="60000"></i><i data-zibbo-step="2" data-zibbo-wait="abc"></i>
    <i data-zibbo-step="1" data-zibbo-wait="-5" data-zibbo-type="Holm"><b data-zibbo-typed>Oslo</b></i>`;
  const steps = stepsOf(page).map(({ number, text, typed, waits }) => [number, waits, text, typed.textContent]);
  expect(steps).toEqual([
    ['1', 0, 'Holm', 'Oslo'],
    ['2', 0, '', ''],
    ['10', 15_000, '', ''],
  ]);
});

test('the guide takes his time for what is far and small, goes a little too far, and is there in the end', () => {
  // The time is kept between 300 and 1 000 ms and then multiplied by 1.1, which gives 330 and 1
  // 100.
  expect([glideMs(0, 40), glideMs(2_000, 4)]).toEqual([330, 1_100]);
  const way = arcBetween({ x: 0, y: 0 }, { x: 300, y: 0 });
  expect(along(way, 0)).toEqual({ x: 0, y: 0 });
  expect(along(way, 1).x).toBeCloseTo(300);
  expect(glideShare(0.9, 300)).toBeGreaterThan(1);
  expect(glideShare(1, 300)).toBe(1);
});
