/*
 * Plays the steps and tools of a recipe into its card one after another, reporting the counts to
 * show through `show`. Changes in view are copied and moved to the step list, carried by the guide
 * pointer if there is one and flying by themselves otherwise. `alive` is asked again between the
 * waits, so a card that has gone stops the show.
 */
import { neighbour } from '../../composer/neighbours.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';

export interface Counts {
  steps: number;
  tools: number;
}

const toolMs = 160;
const pause = () => new Promise((resolve) => setTimeout(resolve, toolMs));

/** The recipe grows out of the run: each change that is in view goes into a step. */
export async function revealKeepSteps(card: Element, all: Counts, show: (shown: Counts) => void, alive: () => boolean) {
  if (reducedMotion()) return show(all);
  const guide = neighbour('guidePointer');
  // Only lines whose centre is really on top count; one that is scrolled away or covered is left
  // out.
  const lines = [
    ...(card.closest('[data-run-id]')?.querySelectorAll('[data-run-change], [data-edit-line]') ?? []),
  ].filter((line) => line.contains(document.elementFromPoint(...centreOf(line))));
  const list = card.querySelector('[data-keep-steps]');
  for (let step = 0; step < all.steps && alive(); step += 1) {
    // Lines and steps pair up by position. With 5 steps and 2 lines in view, the last 3 steps
    // appear without a copy.
    const line = lines[step];
    if (list && guide) await guide.moveTo(...centreOf(line ?? list));
    if (!alive()) return;
    if (line && list) await (guide ? carryCopy(line, list, guide) : flyCopy(line, list));
    else if (!guide) await pause();
    show({ steps: step + 1, tools: 0 });
  }
  // Tools come after all the steps, 160 ms apart, so 3 tools take about half a second.
  for (let tools = 1; tools <= all.tools && alive(); tools += 1) {
    await pause();
    show({ steps: all.steps, tools });
  }
  if (alive()) guide?.rest();
}

function centreOf(element: Element): [number, number] {
  const { height, left, top, width } = element.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}

function copyOf(element: Element): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  // The clone must not bring a second element with the same id into the page.
  for (const named of [copy, ...copy.querySelectorAll('[id]')]) named.removeAttribute('id');
  const { height, left, top, width } = element.getBoundingClientRect();
  copy.style.cssText = `position:fixed;left:${left}px;top:${top}px;width:${width}px;height:${height}px;transform-origin:0 0;z-index:var(--layer-guide-cursor)`;
  return document.body.appendChild(Object.assign(copy, { inert: true, ariaHidden: 'true' }));
}

async function flyCopy(from: Element, to: Element) {
  const [start, end, copy] = [from.getBoundingClientRect(), to.getBoundingClientRect(), copyOf(from)];
  // Runs from corner to corner, as the copy scales from its top left. From (100, 400) to (300,
  // 250) it moves by 200 and -150.
  const transform = `translate(${end.left - start.left}px, ${end.top - start.top}px) scale(0.5)`;
  const flight = copy.animate(
    { transform, opacity: 0.2 },
    { duration: 520, easing: 'cubic-bezier(.4,0,.2,1)', fill: 'forwards' },
  );
  // `finished` rejects when the animation is cancelled, and the copy has to go then too.
  await flight.finished.catch(() => {});
  copy.remove();
}

async function carryCopy(from: Element, to: Element, guide: NonNullable<ReturnType<typeof neighbour<'guidePointer'>>>) {
  const copy = copyOf(from);
  const follow = () => {
    const { x, y } = guide.place();
    Object.assign(copy.style, { left: 0, top: 0, transform: `translate(${x + 6}px, ${y - 4}px) scale(0.6)` });
    // Taking the copy out of the page is what ends this loop.
    if (copy.isConnected) requestAnimationFrame(follow);
  };
  follow();
  await guide.moveTo(...centreOf(to)).finally(() => copy.remove());
}
