let settled: ReturnType<typeof setTimeout> | undefined;

/** While a list scrolls, the cards that pass below the pointer neither light up nor play: they look at `data-scrolls`. */
export function letCardsPass(list: HTMLElement) {
  list.dataset.scrolls = '';
  clearTimeout(settled);
  settled = setTimeout(() => delete list.dataset.scrolls, 120);
}
