/*
 * Flies the guide to a slot inside the ask, at once or after a delay, and answers a function that
 * undoes all of it. The landing and every scroll check whether the slot can be seen and fade the
 * guide to match. The store is read at that moment, so an ask that is gone no longer changes the
 * fade.
 */
import type { Guide } from '../../frame/hosts/hosts.ts';
import { useGuideAsk } from './guideAsk.ts';

/** Pixels. */
const MARGIN = 12;

type Landing = Pick<Parameters<Guide['visit']>[0], 'onLanded' | 'onAway'> & { afterMs: number; size: number };

/** Brings the guide to its place in the ask, and shows it there only while that place is in view. Answers the stop. */
export function landAtAsk(guide: Guide, slot: HTMLElement, { afterMs, onAway, onLanded, size }: Landing): () => void {
  let visit: ReturnType<Guide['visit']> | undefined;
  // Shifts a point so that the tip, not the corner, touches it: tip.x 0.5 and size 40 turn x 100
  // into 80.
  const tipAt = (x: number, y: number) => ({ x: x - guide.tip.x * size, y: y - guide.tip.y * size });

  function follow() {
    const { ask } = useGuideAsk.getState();
    if (ask && !ask.gone && slot.isConnected) visit?.fadeTo(isInView(slot) ? 1 : 0);
  }
  function fly() {
    visit = guide.visit({
      target: slot,
      keptBy: document.documentElement,
      trip: true,
      pose() {
        const { left, top } = slot.getBoundingClientRect();
        return { ...tipAt(left, top), angle: guide.restingAngle, size };
      },
      // Around the ask, never across its words.
      wayHome() {
        const ask = slot.isConnected && slot.closest('[data-zibbo-ask]');
        if (!ask) return null;
        // Parts may reach below the ask's own box, so the lowest of them all counts.
        const bottoms = [ask, ...ask.querySelectorAll('*')].map((part) => part.getBoundingClientRect().bottom);
        return tipAt(slot.getBoundingClientRect().left - MARGIN, Math.max(...bottoms) + MARGIN);
      },
      onLanded() {
        onLanded();
        follow();
      },
      onAway,
    });
  }

  const timer = afterMs > 0 ? setTimeout(fly, afterMs) : undefined;
  if (timer === undefined) fly();
  // Scroll events of inner boxes do not bubble; the capture phase still brings them to the window.
  window.addEventListener('scroll', follow, true);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('scroll', follow, true);
    visit?.end();
  };
}

function isInView(element: HTMLElement): boolean {
  const { bottom, top } = element.getBoundingClientRect();
  // A slot within the window can still be scrolled out of a box around it. Merely touching an edge
  // counts as out.
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (!/auto|scroll/.test(getComputedStyle(around).overflowY)) continue;
    const room = around.getBoundingClientRect();
    if (bottom <= room.top || top >= room.bottom) return false;
  }
  return bottom > 0 && top < window.innerHeight;
}
