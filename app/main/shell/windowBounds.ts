/*
 * Restores the main window's place at launch and saves it while the app runs. The saved text is
 * parsed, then fitted to the displays that exist now, and a text that is missing or damaged leads
 * to the first-launch size. While the window lives, its normal bounds are written back in the same
 * form, one write after the other. Whoever ends the app can wait for the last of them.
 */
import type { AppWindow, Display } from '@vantora/shell/types.ts';
import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { readFile } from 'node:fs/promises';

/** Logical pixels at zoom 1. */
export const minimumSize: Size = { width: 900, height: 600 };
const firstLaunchFraction = 0.85;

/**
 * Gives bounds only if all four sides are finite numbers; the position is stored as x and y.
 */
export function parseBounds(text: string): Bounds | undefined {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return undefined;
  }
  const { x, y, width, height } = (value ?? {}) as Record<string, unknown>;
  // A side that is no number drops out and the later ones move up, so high is missing as soon as
  // one is bad. With 1, 2, null, 3 the list is 1, 2, 3 and the result is undefined.
  const [left, top, wide, high] = [x, y, width, height].filter((side): side is number => Number.isFinite(side));
  return high === undefined ? undefined : { left: left!, top: top!, width: wide!, height: high };
}

/**
 * The shared area in square pixels. Each side is held at 0 by itself, or two negative gaps, say
 * -10 and -10, would multiply to an overlap of 100.
 */
function overlap(one: Bounds, other: Bounds): number {
  const wide = Math.min(one.left + one.width, other.left + other.width) - Math.max(one.left, other.left);
  const high = Math.min(one.top + one.height, other.top + other.height) - Math.max(one.top, other.top);
  return Math.max(0, wide) * Math.max(0, high);
}

/** Where it was, as far as the displays of today can show it; at first, most of the primary display. */
export function placeWindow(saved: Bounds | undefined, displays: Display[]): Bounds | undefined {
  const primary = displays.find((display) => display.primary) ?? displays[0];
  // With no display to fit to, the saved bounds pass through unchanged.
  if (!primary) return saved;
  const best = saved && displays.toSorted((a, b) => overlap(saved, b.workArea) - overlap(saved, a.workArea))[0];
  // Even the best display may share nothing with the saved place, for instance after a monitor was
  // unplugged. The primary one is used then.
  const area = best && overlap(saved, best.workArea) > 0 ? best.workArea : primary.workArea;
  const size = (side: 'width' | 'height') => {
    const wanted = saved ? saved[side] : Math.round(area[side] * firstLaunchFraction);
    // The display has the last word: on a work area 800 wide the window gets 800, although the
    // minimum is 900.
    return Math.min(area[side], Math.max(minimumSize[side], wanted));
  };
  const [width, height] = [size('width'), size('height')];
  // Moves the edge as little as needed. The room is never negative, because the size was capped to
  // the area first.
  const within = (at: number, from: number, room: number) => Math.round(Math.min(Math.max(at, from), from + room));
  return {
    width,
    height,
    left: saved ? within(saved.left, area.left, area.width - width) : Math.round(area.left + (area.width - width) / 2),
    top: saved ? within(saved.top, area.top, area.height - height) : Math.round(area.top + (area.height - height) / 2),
  };
}

/**
 * A file that cannot be read gives undefined, like one that does not parse.
 */
export async function readBounds(file: string): Promise<Bounds | undefined> {
  return parseBounds(await readFile(file, 'utf8').catch(() => ''));
}

/** Keeps the bounds that the window has when it is neither maximised nor minimised nor full screen. */
export function rememberBounds(window: AppWindow, file: string, log: (line: string) => void) {
  let kept = '';
  let writing = Promise.resolve();
  const keep = () => {
    const { left, top, width, height } = window.normalBounds;
    const text = JSON.stringify({ x: left, y: top, width, height });
    if (text === kept) return;
    kept = text;
    // Chained, so an older write cannot land after a newer one; a failure is logged and does not
    // stop the next.
    writing = writing
      .then(() => writeWhole(file, text))
      .catch((failure: Error) => log(`[window] could not save its size: ${failure.message}`));
  };
  window.on('placed', ({ state }) => {
    if (state === 'normal') keep();
  });
  // Saves whatever the state is, so a window that closes maximised still leaves its normal bounds.
  window.on('closed', keep);
  /** Settles when what is known is on disk. */
  return () => writing;
}
