/*
 * Tests the media arm against a bench that stands in for the window, the permission switch, the
 * question and the clock. Each test feeds clicks through press and then calls the handlers as a
 * page would. The outcome is read from the set of rights that permit has filled or emptied, so a
 * refusal must also leave that set as it was. Time moves only when a test changes the clock.
 */
import type { PageInput } from '@vantora/shell/types.ts';
import { expect, test } from 'vitest';
import { createMediaArm } from './mediaArm.ts';

const from = (windowId: string) =>
  ({ sender: { kind: 'window', windowId }, signal: new AbortController().signal }) as const;

/**
 * button is the person's answer, where 0 agrees. asked runs while the question is open, so a test
 * can act in between.
 */
function bench(button = 0, asked?: () => Promise<void>) {
  const rights = new Set<string>();
  const ends: (() => void)[] = [];
  const clock = { now: 0 };
  const arm = createMediaArm({
    // Collects the listeners in the order in which the arm subscribes: loaded, crashed, closed.
    window: () => ({ id: 'main', on: (_name, hear) => (ends.push(hear as () => void), () => {}) }),
    permit: async (right, allowed) => void rights[allowed ? 'add' : 'delete'](right),
    async ask() {
      await asked?.();
      return { button };
    },
    // Brings no late click, so a press that is missing or stale stays so after the second look.
    heard: async () => {},
    now: () => clock.now,
  });
  const press = (device?: PageInput['device']) => arm.hear({ type: 'click', ...(device && { device }) });
  // Calls the loaded listener. It exists only after an arm call from the window main, because the
  // arm subscribes there.
  return { ...arm.handlers, rights, clock, press, reload: () => ends[0]!() };
}

test.each([
  { why: 'a press on something else', device: undefined },
  { why: 'a press for the picture alone', device: 'camera' },
  { why: 'a press that is over', device: 'cameraSound', afterMs: 1001 },
  { why: 'another window', device: 'cameraSound', window: 'other' },
  { why: 'a no', device: 'cameraSound', button: 1, words: 'was not turned on' },
] as const)('$why opens no camera', async ({ device, ...row }) => {
  const {
    afterMs = 0,
    window = 'main',
    button = 0,
    words = 'only from a press',
  }: { afterMs?: number; window?: string; button?: number; words?: string } = row as object;
  const app = bench(button);
  app.press(device);
  // Set after the press, so it is the press's age: 1001 ms is just over the 1000 that count.
  app.clock.now = afterMs;
  await expect(app['camera:arm'](from(window), true)).rejects.toThrow(words);
  expect([...app.rights]).toEqual([]);
});

test('a camera that was let go of while the person was asked stays closed', async () => {
  // Letting go raises the count from 0 to 1 while the question is open. The answer is still yes,
  // but the count differs from the one noted before, so the arm refuses.
  const app = bench(0, async () => app['camera:release']());
  app.press('camera');
  await expect(app['camera:arm'](from('main'))).rejects.toThrow('was not turned on');
  expect([...app.rights]).toEqual([]);
});

test('one press arms once; each right lasts until its last user lets go or the page is loaded anew', async () => {
  const app = bench();
  app.press('microphone');
  await app['microphone:arm'](from('main'));
  // The first arming used the press up, so the second finds none.
  await expect(app['microphone:arm'](from('main'))).rejects.toThrow('only from a press');
  app.press('cameraSound');
  await app['camera:arm'](from('main'), true);
  await app['camera:release']();
  // The microphone was also armed by itself, so its right survives the end of cameraSound; only
  // the camera's right goes.
  expect([...app.rights]).toEqual(['microphone']);
  app.reload();
  // The listener starts the release without waiting for it, so the test has to poll.
  await expect.poll(() => [...app.rights]).toEqual([]);
});
