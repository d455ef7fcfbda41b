/*
 * Owns the overlay window and where it stands. `show` opens the window if there is none, has
 * `stand` place it from the saved spot and the present screens, and then makes it visible. A drag
 * runs from `setDragging(true)` through `move` to `setDragging(false)`, which saves the new spot
 * and places the window again. Side, spot, outline and key focus live outside the window, so they
 * outlast one that closes.
 */
import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import type { PresenceSide } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { nibOf, overlaySize, placeOverlay, type Spot } from './overlaySpot.ts';

interface PresenceWindowParts {
  shell: Pick<Shell, 'windows' | 'desktop'>;
  /** Keeps where the person has put him. */
  file: string;
  /**
   * Called on each placing, even if the side is the same as before.
   */
  turned: (side: PresenceSide) => void;
}

/** Zibbo's window above all others: made when he first has something to say, then shown and hidden. */
export function createPresenceWindow({ file, shell, turned }: PresenceWindowParts) {
  let window: AppWindow | undefined;
  let side: PresenceSide = { x: 'left', y: 'up' };
  // A promise, so that callers who come while the file is being read share one read.
  let spot: Promise<Spot | undefined> | undefined;
  let outline: (Bounds & { radius: number })[] = [];
  let takesKeys = false;
  /** While he is dragged: where his window is by now. */
  let drag: Pick<Bounds, 'left' | 'top'> | undefined;

  const readSpot = () => (spot ??= readJsonOr(file, {}).then(asSpot, () => undefined));
  const shape = () => ({ outline, focusable: takesKeys });

  async function stand() {
    const displays = await shell.desktop.displays().catch(() => []);
    const placed = placeOverlay(await readSpot(), displays);
    // While he is dragged the window follows the hand; placing it here would pull it back to the
    // old spot.
    if (!placed || drag) return;
    side = placed.side;
    turned(side);
    await window?.place(placed.at);
  }

  async function open() {
    const opened = await shell.windows.open({
      path: '/presence.html',
      bridge: 'presence',
      bounds: overlaySize,
      overlay: { focusable: false, outline: [] },
    });
    window = opened;
    // The next `show` then opens a new window instead of using the closed one.
    opened.on('closed', () => (window = undefined));
    return opened;
  }

  return {
    get current() {
      return window;
    },
    get side() {
      return side;
    },
    async show() {
      // Taken before the waits below, which would otherwise blur whether he was visible at the
      // start.
      const isThere = window?.visible === true;
      const shown = window ?? (await open());
      // Also where he is there already: a screen may have gone since.
      await stand();
      if (isThere) return;
      await shown.show({ focus: false });
      // A window opens with an empty outline and without key focus, so what was last set is
      // applied again.
      await shown.setOverlay(shape());
    },
    async hide() {
      if (window?.visible) await window.hide();
    },
    async setOutline(parts: typeof outline) {
      outline = parts;
      await window?.setOverlay(shape());
    },
    async takeKeys(takes: boolean) {
      if (takesKeys === takes) return;
      takesKeys = takes;
      // The window has to be made focusable before it is asked to take the focus.
      await window?.setOverlay(shape());
      if (takes) await window?.show({ focus: true });
    },
    async move(dx: number, dy: number) {
      // Steps that come before a drag has begun or after it has ended are ignored.
      if (!drag) return;
      drag = { left: drag.left + dx, top: drag.top + dy };
      await window?.place(drag);
    },
    async setDragging(isDragged: boolean) {
      // Without a window `drag` stays undefined, and the steps that follow do nothing.
      if (isDragged) return void (drag = window && { left: window.placed.left, top: window.placed.top });
      const end = drag;
      // Cleared before `stand`, which would otherwise return without placing him.
      drag = undefined;
      const displays = await shell.desktop.displays().catch(() => []);
      // The side has not changed during the drag, so his middle can be worked out from the
      // window's corner.
      const nib = end && nibOf(end, side);
      // Goes by the full bounds, so letting go over a strip outside the work area still counts as
      // that screen; `placeOverlay` then moves him inside. Let go off every screen, he returns to
      // his last spot.
      const area = nib && displays.find(({ bounds }) => contains(bounds, nib))?.workArea;
      const put = area && placeOverlay({ nib, box: area }, displays)?.spot;
      if (put) {
        // Set before the write, so he keeps the new place while the app runs even if the file
        // cannot be written.
        spot = Promise.resolve(put);
        await writeJson(file, put).catch((failure: unknown) => noteError(failure, 'presenceSpot'));
      }
      await stand();
    },
  };
}

const contains = ({ height, left, top, width }: Bounds, { x, y }: { x: number; y: number }) =>
  x >= left && x < left + width && y >= top && y < top + height;

/**
 * What the file holds may be empty or damaged. Without a usable spot he stands in the default
 * corner.
 */
function asSpot(kept: unknown): Spot | undefined {
  const { box, nib } = (kept ?? {}) as Partial<Spot>;
  const numbers = [nib?.x, nib?.y, box?.left, box?.top, box?.width, box?.height];
  // A missing part is undefined and so not finite. Width and height must be above zero because
  // `placeOverlay` divides by them.
  return numbers.every(Number.isFinite) && box!.width > 0 && box!.height > 0 ? { nib: nib!, box: box! } : undefined;
}
