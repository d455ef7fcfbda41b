import type { Frame, Page } from 'playwright-core';

interface Watched {
  /** When a person last pressed or let go, as a date in milliseconds. */
  lastInput: number;
  /** Resolves with the date of the first picture in which the condition holds. */
  painted: (condition: () => unknown) => Promise<number>;
}

/** Runs in every document before its own scripts. Dates, unlike a document's clock, compare between frames. */
export function watchPaints() {
  const world = globalThis as unknown as Watched & typeof globalThis;
  // A film's scripts get the film's time; a person waits in real time.
  const nextFrame = requestAnimationFrame.bind(world);
  const now = performance.now.bind(performance);
  world.lastInput = 0;
  for (const type of ['pointerdown', 'pointerup', 'keydown'])
    addEventListener(type, (event) => (world.lastInput = performance.timeOrigin + event.timeStamp), true);
  // No named function in here: the loader of these files would mark it by a helper that the document lacks.
  world.painted = async (condition) => {
    do await new Promise((settle) => nextFrame(settle));
    while (!condition());
    const { port1, port2 } = new MessageChannel();
    // The message comes once the frame has been drawn.
    await new Promise((settle) => {
      port1.addEventListener('message', settle);
      port1.start();
      port2.postMessage(0);
    });
    return performance.timeOrigin + now();
  };
}

/** Milliseconds from what `act` pressed last to the first picture of `where` in which the script's condition holds. */
export async function pressToPaint(page: Page, where: Frame | Page, condition: string, act: () => Promise<unknown>) {
  const painted = where.evaluate<number>(`painted(() => ${condition})`);
  await act();
  const at = await painted;
  return at - (await page.evaluate<number>('lastInput'));
}

/** How long the slowest tenth of the frames lasts, of the next 120. */
export const slowFrames = `new Promise((settle) => {
  const frames = [];
  let last = performance.now();
  const next = (now) => {
    frames.push(now - last);
    last = now;
    if (frames.length < 120) requestAnimationFrame(next);
    else settle(frames.sort((a, b) => b - a)[12]);
  };
  requestAnimationFrame(next);
})`;
