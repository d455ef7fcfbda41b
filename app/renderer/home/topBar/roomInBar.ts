/** Pixels between the title and what stands beside it. */
const GAP = 12;

export interface BarWidths {
  /** From the title to either end of the bar. */
  side: number;
  mark: number;
  word: number;
  /** Each with the room between it and the next. */
  buttons: readonly { icon: number; label: number }[];
}

/** What gives way to the title, which stays in the middle: the logo's word; the buttons' words; then buttons, from the last. */
export function roomInBar({ buttons, mark, side, word }: BarWidths) {
  const room = side - GAP;
  const sum = (widths: readonly number[]) => widths.reduce((whole, width) => whole + width, 0);
  const icons = buttons.map(({ icon }) => icon);
  const foldsLabels = sum(icons) + sum(buttons.map(({ label }) => label)) > room;
  let shown = buttons.length;
  while (foldsLabels && shown > 0 && sum(icons.slice(0, shown)) > room) shown -= 1;
  return { hidesWord: mark + word > room, foldsLabels, shown };
}
