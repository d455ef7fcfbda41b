/*
 * Lets the digit keys pick from a list by position. Mounting scrolls the list into view and adds
 * one window listener, which passes each press to an effect event that reads the latest `count`
 * and `pick` without being added again.
 */
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useEffect, useEffectEvent, type RefObject } from 'react';
import { reveal } from '../list/reveal.ts';

/** The digits pick from a list of the chat, while it is in view and the keys belong to nothing else. */
export function useKeyPicks(list: RefObject<HTMLElement | null>, count: number, pick: (place: number) => void): void {
  const hear = useEffectEvent((event: KeyboardEvent) => {
    const { altKey, code, ctrlKey, defaultPrevented, isComposing, metaKey, repeat, shiftKey, target } = event;
    // Digit3 gives place 2. Another key gives NaN, and `place < count` is false for NaN, so the
    // negated test below turns it away too.
    const place = Number(/^Digit([1-9])$/.exec(code)?.[1]) - 1;
    const isPlain = !(altKey || ctrlKey || metaKey || shiftKey || repeat || isComposing || defaultPrevented);
    const chat = list.current!.closest('[data-chat-list]')!;
    const isHere = target === document.body || chat.contains(target as Node);
    if (!(place < count) || !isPlain || !isHere || keyboardTaken() || !isInView(list.current!, chat)) return;
    event.preventDefault();
    pick(place);
  });
  useEffect(() => {
    reveal(list.current!);
    const press = (event: KeyboardEvent) => hear(event);
    addEventListener('keydown', press);
    return () => removeEventListener('keydown', press);
  }, [list]);
}

function isInView(element: Element, scroller: Element): boolean {
  const [own, view] = [element.getBoundingClientRect(), scroller.getBoundingClientRect()];
  // A list that is not displayed has no height and counts as out of view.
  return own.height > 0 && own.bottom > view.top && own.top < view.bottom;
}
