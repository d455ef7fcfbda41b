/*
 * Moves focus between kit cards with the arrow keys. Left and right follow document order and stop
 * at the ends; up and down go by where the cards lie on screen.
 */
import type { KeyboardEvent } from 'react';

const cardMark = '[data-kit-card]';

/** The arrows go from card to card, also where the rows stand in several sections. */
export function moveAmongKitCards(event: KeyboardEvent<HTMLElement>): void {
  const card = event.target as HTMLElement;
  const isArrow = /^Arrow(?:Up|Down|Left|Right)$/.test(event.key);
  // The focus must be on a card itself, so arrows pressed in its pick box are left alone.
  if (!card.matches(cardMark) || !isArrow || event.altKey || event.ctrlKey || event.metaKey) return;
  event.preventDefault();
  const cards = [...event.currentTarget.querySelectorAll<HTMLElement>(cardMark)];
  const at = cards.indexOf(card);
  if (event.key === 'ArrowRight') cards[at + 1]?.focus();
  else if (event.key === 'ArrowLeft') cards[at - 1]?.focus();
  else nearest(cards, card, event.key === 'ArrowUp' ? -1 : 1)?.focus();
}

function nearest(cards: readonly HTMLElement[], card: HTMLElement, way: 1 | -1): HTMLElement | undefined {
  const from = card.getBoundingClientRect();
  let best: { other: HTMLElement; distance: number } | undefined;
  for (const other of cards) {
    const { left, top } = other.getBoundingClientRect();
    const distance = Math.hypot(left - from.left, top - from.top);
    // Takes the closest card whose top lies more than a pixel off in the wanted direction, which
    // rules out the card's own row.
    if ((top - from.top) * way > 1 && distance < (best?.distance ?? Infinity)) best = { other, distance };
  }
  return best?.other;
}
