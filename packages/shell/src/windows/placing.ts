import type { Client } from '@vantora/browser/client.ts';

import type { Bounds, Overlay, Size, WindowOptions, WindowState } from '../types.ts';
import type { NativeWindow } from './nativeWindow.ts';

interface PlacingParts {
  client: Client;
  targetId: string;
  minimum?: Size;
  native: () => Promise<NativeWindow | undefined>;
  changed: (placed: Bounds & { state: WindowState }) => void;
}

/** The browser does not tell of a window that was moved, so it is asked: after each event of the page, and this often. */
const lookEveryMs = 2000;
/** A window that is drawn smaller than its minimum springs back once the person lets go. */
const settleMs = 300;

const sides = ['left', 'top', 'width', 'height'] as const;

/** Where a window stands, in which state, and whether it shows at all. */
export function createPlacing({ client, targetId, minimum, native, changed }: PlacingParts) {
  let windowId = 0;
  let placed: Bounds & { state: WindowState } = { left: 0, top: 0, width: 0, height: 0, state: 'normal' };
  let normalBounds: Bounds = placed;
  let least = minimum;
  let hidden = false;
  let growing: NodeJS.Timeout | undefined;
  const timer = setInterval(look, lookEveryMs).unref();

  function look() {
    read().catch(() => {}); // closing
  }

  async function read() {
    if (!windowId) return;
    const { bounds } = await client.send('Browser.getWindowBounds', { windowId });
    const now = {
      ...placed,
      ...Object.fromEntries(sides.map((side) => [side, bounds[side] ?? placed[side]])),
      state: bounds.windowState ?? 'normal',
    };
    if (now.state === placed.state && sides.every((side) => now[side] === placed[side])) return;
    placed = now;
    if (now.state === 'normal') {
      const { state: _, ...rest } = now;
      normalBounds = rest;
      clearTimeout(growing);
      if (least && (now.width < least.width || now.height < least.height)) growing = setTimeout(grow, settleMs);
    }
    changed(placed);
  }

  function grow() {
    const { width, height } = placed;
    if (least) place({ width: Math.max(width, least.width), height: Math.max(height, least.height) }).catch(() => {});
  }

  async function setBounds(bounds: Partial<Bounds> | { windowState: WindowState }) {
    await client.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async function place(to: Partial<Bounds> | { state: WindowState }) {
    if ('state' in to) {
      if (to.state === placed.state) return;
      // From one special state to another the browser wants to pass through the normal one.
      if (placed.state !== 'normal') await setBounds({ windowState: 'normal' });
      if (to.state !== 'normal') await setBounds({ windowState: to.state });
      await read();
      // Out of full screen a window returns to the state before it.
      if (to.state === 'normal' && placed.state !== 'normal') await setBounds({ windowState: 'normal' });
    } else {
      if (placed.state !== 'normal') await place({ state: 'normal' });
      await setBounds(to);
    }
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
    async start({ bounds, state }: WindowOptions) {
      ({ windowId } = await client.send('Browser.getWindowForTarget', { targetId }));
      if (bounds) await setBounds(bounds);
      if (state && state !== 'normal') await setBounds({ windowState: state });
      await read();
    },
    setMinimum(size: Size) {
      least = size;
      if (placed.state === 'normal' && (placed.width < size.width || placed.height < size.height)) grow();
    },
    async setOverlay(overlay: Overlay) {
      await (await native())?.setOverlay(overlay);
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
      clearTimeout(growing);
    },
  };
}
