import { useEffectEvent, useLayoutEffect, type RefObject } from 'react';
import { CHAT_FOLLOW_RESUMED } from './reveal.ts';

/**
 * A card shrinks when its run ends, and a list that gets shorter moves under whoever reads it. So while the list does not
 * follow, the card keeps its room until that is out of view. `onRead`: the run ended while the person was reading it.
 */
export function useWorkingHold(card: RefObject<HTMLElement | null>, isLive: boolean, onRead: () => void): void {
  const tellRead = useEffectEvent(onRead);
  useLayoutEffect(() => {
    const element = card.current;
    const list = element?.closest('[data-chat-list]');
    if (!element || !list) return;
    if (isLive) {
      const sizes = new ResizeObserver(() => measured.set(element, measure(element)));
      sizes.observe(element);
      return () => {
        sizes.disconnect();
        // Now, before anything measures the card that has ended.
        if (!list.hasAttribute('data-following')) element.style.minHeight = `${measured.get(element)?.height ?? 0}px`;
      };
    }
    if (!element.style.minHeight) return;
    const isInView = () => element.getBoundingClientRect().top < list.getBoundingClientRect().bottom;
    const over = new AbortController();
    const release = () => {
      over.abort();
      element.style.minHeight = '';
      element.toggleAttribute('data-working-hold', false);
    };
    element.toggleAttribute('data-working-hold', true);
    if (isInView()) {
      tellRead();
      // What has changed comes in above the thread, which stays where it is read.
      requestAnimationFrame(() => {
        const [was, now] = [measured.get(element)?.threadTop, measure(element).threadTop];
        if (was !== undefined && now !== undefined) list.scrollTop += now - was;
      });
    }
    list.addEventListener('scroll', () => isInView() || release(), { passive: true, signal: over.signal });
    list.addEventListener(CHAT_FOLLOW_RESUMED, release, { signal: over.signal });
    return () => over.abort();
  }, [card, isLive]);
}

const measured = new WeakMap<Element, ReturnType<typeof measure>>();

function measure(card: HTMLElement) {
  const { height, top } = card.getBoundingClientRect();
  const thread = card.querySelector('[data-run-thread]')?.getBoundingClientRect();
  return { height, threadTop: thread && thread.top - top };
}
