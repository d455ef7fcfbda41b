/*
 * Changes the zoom of a window by steps and keeps the window large enough for the page at that
 * zoom. Each call works out the new level, applies its factor, then finds the display under the
 * window and derives the minimum size from it. The level is remembered per window for as long as
 * the window object lives.
 */
import type { AppWindow, Display } from '@vantora/shell/types.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { minimumSize } from './windowBounds.ts';

/** One level makes everything a fifth larger, as in browsers. */
const factorOf = (level: number) => 1.2 ** level;

/** The page's layout needs room at every zoom, as far as the display has it. */
function minimumAt(zoom: number, workArea: Size | undefined): Size {
  // At level 1 the factor is 1.2 and the minimum 1080 by 720. Without a known display there is no
  // cap.
  const side = (name: keyof Size) => Math.min(Math.round(minimumSize[name] * zoom), workArea?.[name] ?? Infinity);
  return { width: side('width'), height: side('height') };
}

export function createWindowZoom(displays: () => Promise<Display[]>) {
  const levels = new WeakMap<AppWindow, number>();

  return async (window: AppWindow | undefined, step: 'in' | 'out' | 'reset') => {
    if (!window) return;
    // Steps are half levels, so two steps in from 0 make level 1. Reset ignores the level held so
    // far.
    const level = { in: 0.5, out: -0.5, reset: 0 }[step] + (step === 'reset' ? 0 : (levels.get(window) ?? 0));
    // Stored before the first wait, so a quick second step builds on this one.
    levels.set(window, level);
    await window.setZoom(factorOf(level));

    const { left, top, width, height, state } = window.placed;
    // The display that holds the window's centre. The right and bottom edges do not count, so a
    // centre on the border of two neighbours belongs to one.
    const holds = ({ bounds }: Display) =>
      left + width / 2 >= bounds.left &&
      left + width / 2 < bounds.left + bounds.width &&
      top + height / 2 >= bounds.top &&
      top + height / 2 < bounds.top + bounds.height;
    const all = await displays();
    const minimum = minimumAt(factorOf(level), (all.find(holds) ?? all[0])?.workArea);
    window.setMinimum(minimum);
    // Only grows a window, and leaves one that is maximised or otherwise not normal as it is.
    if (state === 'normal' && (width < minimum.width || height < minimum.height))
      await window.place({ width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) });
  };
}
