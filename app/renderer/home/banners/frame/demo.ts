/*
 * Plays a banner's numbered steps as a small demo: a guide flies to a step, presses it and types
 * its text, round after round. stepsOf reads the steps from data attributes; playDemo awaits one
 * move after another on a single held clock, so a hold stops them all. Attributes on the body and
 * the steps mark how far the run is, and the parent is told of progress and of the end. showDone
 * sets the end state without motion.
 */
import { createGuide, type BannerGuide, type Target } from './guide.ts';
import { glideMs } from './glide.ts';
import { heldClock, type HeldClock } from './heldClock.ts';
import { type Relays, tell } from './relays.ts';

/** Milliseconds. */
const pace = { rest: 600, settle: 110, press: 120, letter: 55, ring: 520, pressAt: 90, longestWait: 15_000 };

interface Step {
  element: HTMLElement;
  number: string;
  /** What he types into it, and where that is shown. */
  text: string;
  typed: HTMLElement;
  waits: number;
}

export function stepsOf(page: ParentNode): Step[] {
  const elements = [...page.querySelectorAll<HTMLElement>('[data-zibbo-step]')];
  return elements
    .map((element) => {
      const { zibboStep: number = '', zibboType: text = '', zibboWait } = element.dataset;
      // A missing or unreadable wait becomes 0. The cap keeps the longest wait below the 16 000 ms
      // of silence after which a banner gives up its turn.
      const waits = Math.min(pace.longestWait, Math.max(0, Number(zibboWait) || 0));
      return {
        element,
        number,
        text,
        waits,
        typed: element.querySelector<HTMLElement>('[data-zibbo-typed]') ?? element,
      };
    })
    .toSorted((a, b) => Number(a.number) - Number(b.number));
}

/** The steps as they are in the end. */
export function showDone(steps: readonly Step[]): void {
  document.body.dataset.zibbo = 'done';
  for (const { element, text, typed } of steps) {
    element.dataset.zibboDone = '';
    if (text) typed.textContent = text;
  }
}

/** Plays the banner's steps again and again, for as long as the frame lives. */
export async function playDemo(steps: readonly Step[], relays: Relays): Promise<never> {
  const clock = heldClock(relays);
  const home = document.querySelector<HTMLElement>('[data-zibbo-home]');
  const label = home?.dataset.zibboLabel ?? document.body.dataset.zibboLabel ?? '';
  // Copies of the child lists, since typing replaces the nodes and a live list would lose them;
  // after a run the same nodes are put back.
  const written = new Map(steps.filter(({ text }) => text).map(({ typed }) => [typed, [...typed.childNodes]]));
  const guide = createGuide(clock, label);
  const goHome = () => guide.glide(home ? targetOf(home) : corner());
  // If home exists but is not shown, goHome hides him, while place needs a point and takes the
  // corner.
  const placeAtHome = () => guide.place((home && targetOf(home)) ?? corner());
  let isResting = true;
  addEventListener('resize', () => isResting && placeAtHome());
  placeAtHome();
  await goHome();

  for (;;) {
    tell('progress', { share: 0, ms: lengthOf(steps, guide.at()) });
    await clock.forFrames(pace.rest, () => {});
    isResting = false;
    for (const step of steps) {
      // Set before the target is measured, so that the measure includes what the page changes for
      // this step.
      document.body.dataset.zibbo = step.number;
      await guide.glide(targetOf(step.element));
      await press(step, guide, clock);
      await type(step, clock);
      await clock.forFrames(step.waits, () => {});
    }
    tell('progress', { share: 1 });
    tell('done');
    for (const { element } of steps)
      for (const mark of ['Press', 'Done', 'Typing']) delete element.dataset[`zibbo${mark}`];
    for (const [typed, nodes] of written) typed.replaceChildren(...nodes);
    document.body.dataset.zibbo = '0';
    await goHome();
    isResting = true;
  }
}

/** Nothing for what the banner does not show. */
function targetOf(element: HTMLElement): Target | undefined {
  if (element.getClientRects().length === 0) return undefined;
  const { height, left, top, width } = element.getBoundingClientRect();
  // The smaller side counts: a button of 200 by 30 pixels is as hard to hit as one of 30 by 30.
  return { x: left + width / 2, y: top + height / 2, width: Math.min(width, height) };
}

const corner = (): Target => ({ x: innerWidth - 24, y: innerHeight - 20, width: 24 });

/** About how long one run takes. */
function lengthOf(steps: readonly Step[], from: { x: number; y: number }): number {
  // One step with a way of 330 ms, "Holm" to type and no wait: 600 + 330 + 110 + 520 + 4 × 55 = 1
  // 780 ms.
  let at = from;
  return steps.reduce((sum, { element, text, waits }) => {
    const target = targetOf(element);
    const way = target ? glideMs(Math.hypot(target.x - at.x, target.y - at.y), target.width) : 0;
    at = target ?? at;
    return sum + way + pace.settle + pace.ring + pace.letter * text.length + waits;
  }, pace.rest);
}

async function press({ element }: Step, guide: BannerGuide, { forFrames }: HeldClock) {
  await forFrames(pace.settle, () => {});
  const ring = document.createElement('i');
  ring.dataset.zibboRipple = '';
  const { x, y } = guide.at();
  document.body.append(ring);
  await forFrames(pace.ring, (passed) => {
    // Negative for the first 90 ms. From 90 to 210 ms the step is pressed, then done; the last
    // call, at 520 ms, leaves it done.
    const since = passed - pace.pressAt;
    element.toggleAttribute('data-zibbo-press', since >= 0 && since < pace.press);
    element.toggleAttribute('data-zibbo-done', since >= pace.press);
    guide.press(squeezed(passed));
    const share = passed / pace.ring;
    const radius = 8 + 44 * (1 - (1 - share) ** 3);
    ring.style.cssText = `position:fixed;z-index:2147483646;pointer-events:none;left:${x - radius}px;top:${y - radius}px;width:${2 * radius}px;height:${2 * radius}px;border-radius:50%;border:${4 * (1 - share) + 1}px solid var(--agent);opacity:${0.75 * (1 - share)}`;
  });
  ring.remove();
  guide.press(0);
}

/** How far he is pressed in: down at once, and back like a spring. */
function squeezed(passed: number): number {
  if (passed < pace.pressAt) return 0.12 * Math.min(passed / 50, 1);
  const after = (passed - pace.pressAt) / 220;
  // The cosine is down to 0 after a third of the 220 ms, about 73 ms, and the max keeps it from
  // swinging below.
  return 0.12 * Math.max(Math.cos(Math.min(after, 1) * 1.5 * Math.PI), 0) * Math.max(1 - after, 0);
}

async function type({ element, text, typed }: Step, { forFrames }: HeldClock) {
  if (!text) return;
  element.dataset.zibboTyping = '';
  // Split by code points, so that a character of two code units is not cut in half.
  const letters = Array.from(text);
  await forFrames(letters.length * pace.letter, (passed) => {
    typed.textContent = letters.slice(0, Math.floor(passed / pace.letter) + 1).join('');
  });
  delete element.dataset.zibboTyping;
}
