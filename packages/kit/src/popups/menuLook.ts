import { classNames } from '../classNames.ts';
import { popupMotion, popupSurface } from './popupMotion.ts';

/** Add the least width: that of the menu, or of the field it belongs to. */
export const menuSurface = classNames(
  popupSurface,
  'max-h-(--available-height) overflow-y-auto p-1 text-tool duration-(--time-quick)',
  popupMotion,
);

const tones = {
  plain: 'text-ink [&>svg]:text-ink-2',
  danger: 'text-failed',
};

/** One row of a menu. `data-highlighted` is the row under the pointer or the arrow keys. */
export function menuRow(tone: keyof typeof tones = 'plain'): string {
  return classNames(
    'flex min-h-control w-full flex-none cursor-default items-center gap-[9px] rounded-control px-[9px] whitespace-nowrap outline-none select-none',
    'data-highlighted:bg-hover data-popup-open:bg-hover data-disabled:bg-transparent data-disabled:text-ink-off data-disabled:[&>svg]:text-ink-off',
    tones[tone],
  );
}
