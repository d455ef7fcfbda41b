import { flushSync } from 'react-dom';

/** Bubbles from what is about to bring itself into view: the list stays there. */
export const CHAT_REVEAL = 'chatReveal';
/** Bubbles from the list when it follows again. */
export const CHAT_FOLLOW_RESUMED = 'chatFollowResumed';

/** Brings something of the list into view with the least movement; its `head` counts most. */
export function reveal(whole: Element, head: Element = whole): void {
  whole.dispatchEvent(new Event(CHAT_REVEAL, { bubbles: true }));
  for (const element of [whole, head]) element.scrollIntoView({ block: 'nearest' });
}

/** For the press on a head that unfolds what its `aria-controls` names. */
export function unfold(head: Element, toggle: () => void): void {
  flushSync(toggle);
  const opened = document.getElementById(head.getAttribute('aria-controls') ?? '');
  if (opened) reveal(opened, head);
}
