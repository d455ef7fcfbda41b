import { setTimeout as wait } from 'node:timers/promises';

import type { Client } from '@vantora/browser/client.ts';

import type { Overlay, WindowOptions, WindowState } from '../types.ts';
import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import type { NativeWindow } from './nativeWindow.ts';

interface PlacingParts {
  client: Client;
  targetId: string;
  minimum?: Size;
  native: () => Promise<NativeWindow | undefined>;
  changed: (placed: Placed) => void;
}

/** The browser does not tell of a window that was moved, so it is asked: after each event of the page, and this often. */
const lookEveryMs = 2000;
const settleMs = 300;

const settlesWithinMs = 1000;

type Placed = Bounds & { state: WindowState };

const isSame = (one: Placed, other: Placed) =>
  (Object.keys(one) as (keyof Placed)[]).every((key) => one[key] === other[key]);

const boundsOf = ({ left, top, width, height }: Placed): Bounds => ({ left, top, width, height });

/** Where a window stands, in which state, and whether it shows at all. */
export function createPlacing({ client, targetId, minimum, native, changed }: PlacingParts) {
  let windowId = 0;
  let placed: Placed = { left: 0, top: 0, width: 0, height: 0, state: 'normal' };
  let normalBounds: Bounds = placed;
  let least = minimum;
  let hidden = false;
  let overlay: Overlay | undefined;
  let reading: Promise<void> | undefined;
  const timer = setInterval(look, lookEveryMs).unref();

  function look() {
    if (windowId) read().catch(() => {}); // closing
  }

  /** One reader at a time: while a window is dragged, many events ask. */
  function read() {
    return (reading ??= readSettled().finally(() => (reading = undefined)));
  }

  /** A desktop may animate its windows; only a place that stays is one. */
  async function readSettled() {
    let now = await ask();
    for (let same = 0; !isSame(now, placed) && same < 2;) {
      await wait(settleMs / 3);
      const next = await ask();
      same = isSame(now, next) ? same + 1 : 0;
      now = next;
    }
    if (isSame(now, placed)) return;
    const resized = now.width !== placed.width || now.height !== placed.height;
    placed = now;
    if (overlay && resized) await (await native())?.setOverlay(overlay); // the outline is in pixels
    if (now.state === 'normal') {
      normalBounds = boundsOf(now);
      if (least && (now.width < least.width || now.height < least.height)) grow();
    }
    changed(placed);
  }

  async function ask(): Promise<Placed> {
    const { bounds } = await client.send('Browser.getWindowBounds', { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    return { left, top, width, height, state: windowState };
  }

  function grow() {
    const { width, height } = placed;
    if (least)
      setBounds({ width: Math.max(width, least.width), height: Math.max(height, least.height) }).then(look, () => {});
  }

  async function setBounds(bounds: Partial<Bounds> | { windowState: WindowState }) {
    await client.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** The desktop takes its time; what the browser tells before is a mixture of both states. */
  async function setState(state: WindowState) {
    await setBounds({ windowState: state });
    for (const end = Date.now() + settlesWithinMs; Date.now() < end; await wait(20)) {
      const { bounds } = await client.send('Browser.getWindowBounds', { windowId });
      if (bounds.windowState === state) return;
    }
  }

  async function place(to: Partial<Bounds> | { state: WindowState }) {
    if (!('state' in to) && placed.state === 'normal') {
      await setBounds(to); // at once, as for a window that follows the pointer
      return look();
    }
    await read();
    const state = 'state' in to ? to.state : 'normal';
    if (state !== placed.state) {
      // From one special state to another the browser wants to pass through the normal one.
      if (placed.state !== 'normal') await setState('normal');
      if (state !== 'normal') await setState(state);
    }
    if (!('state' in to)) await setBounds(to);
    await read();
  }

  return {
    look,
    place,
    get placed() {
      return placed;
    },
    get normalBounds() {
      return normalBounds;
    },
    get shown() {
      return !hidden && placed.state !== 'minimized';
    },
    async start({ bounds, overlay: small, state }: WindowOptions) {
      hidden = small !== undefined;
      ({ windowId } = await client.send('Browser.getWindowForTarget', { targetId }));
      if (bounds) await setBounds(bounds);
      if (state && state !== 'normal') await setBounds({ windowState: state });
      placed = await ask();
      if (placed.state === 'normal') normalBounds = boundsOf(placed);
      look();
    },
    setMinimum(size: Size) {
      least = size;
      if (placed.state === 'normal' && (placed.width < size.width || placed.height < size.height)) grow();
    },
    async setOverlay(wanted: Overlay) {
      overlay = wanted;
      await (await native())?.setOverlay(wanted);
    },
    async hide() {
      hidden = true;
      const window = await native();
      await (window ? window.hide() : place({ state: 'minimized' }));
    },
    async show() {
      if (hidden) await (await native())?.show();
      hidden = false;
      await read();
      if (placed.state === 'minimized') await place({ state: 'normal' });
    },
    stop() {
      clearInterval(timer);
    },
  };
}
