import { setTimeout as wait } from 'node:timers/promises';

import type { DisplayServer } from '../desktop/displayServer.ts';
import { keepFocus } from './keepFocus.ts';
import type { Overlay } from '../types.ts';

/** What the browser cannot do to its own windows, but an X display can. */
export interface NativeWindow {
  setOverlay(overlay: Overlay): Promise<void>;
  hide(): Promise<void>;
  show(): Promise<void>;
}

/** A busy computer takes its time to open a window. */
const findWithinMs = 5000;

/** The display knows a window by the address that it was opened with, which bears its id. */
export async function findNativeWindow(
  display: DisplayServer | undefined,
  id: string,
): Promise<NativeWindow | undefined> {
  // Without a window manager nobody lists them.
  if (!display || !(await display.numbers(display.root, '_NET_SUPPORTING_WM_CHECK')).length) return undefined;
  for (const end = Date.now() + findWithinMs; Date.now() < end; await wait(10)) {
    for (const window of await display.numbers(display.root, '_NET_CLIENT_LIST')) {
      const name = await display.text(window, 'WM_CLASS').catch(() => '');
      if (name.includes(id)) return describe(display, window);
    }
  }
  return undefined;
}

function describe(display: DisplayServer, window: number): NativeWindow {
  const { askManager, client, root, atom, shape } = display;
  const setNumbers = async (name: string, type: string, values: number[]) => {
    const data = Buffer.alloc(values.length * 4);
    values.forEach((value, index) => data.writeUInt32LE(value >>> 0, index * 4));
    client.ChangeProperty(0, window, await atom(name), await atom(type), 32, data);
  };

  /** The window manager changes the state of windows that it shows already; it must be asked. */
  async function addState(...names: string[]) {
    for (const name of names) await askManager(window, '_NET_WM_STATE', 1, await atom(name));
  }

  /** Once: a window manager that frames a window anew forgets its outline. */
  async function loseFrame() {
    // Without the type of its own, window managers take no notice.
    await setNumbers('_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, 0, 0, 0]);
    await addState(
      '_NET_WM_STATE_ABOVE',
      '_NET_WM_STATE_SKIP_TASKBAR',
      '_NET_WM_STATE_SKIP_PAGER',
      '_NET_WM_STATE_STICKY',
    );
  }
  let frameless: Promise<void> | undefined;
  /** To where the person worked before they turned to this window. */
  let focus: Awaited<ReturnType<typeof keepFocus>> | undefined;

  return {
    async setOverlay({ focusable = true, outline }) {
      await (frameless ??= loseFrame());
      if (focusable) focus ??= await keepFocus(display);
      else {
        await focus?.from(window);
        focus = undefined;
      }
      // Input hint off: a click does not take the focus away from where the person works.
      await setNumbers('WM_HINTS', 'WM_HINTS', [1, focusable ? 1 : 0, 0, 0, 0, 0, 0, 0, 0]);
      if (!outline) return;
      const { Kind, Op, Rectangles } = await shape();
      Rectangles(Op.Set, Kind.Bounding, window, 0, 0, outline.flatMap(roundedRows));
    },
    async hide() {
      client.UnmapWindow(window);
      // The window manager lets go of a window only when it is told so as well.
      const event = Buffer.alloc(32);
      event.writeUInt8(18, 0); // unmap notify
      event.writeUInt32LE(root, 4);
      event.writeUInt32LE(window, 8);
      client.SendEvent(root, false, 0x180000, event);
    },
    async show() {
      client.MapWindow(window);
    },
  };
}

type Rows = [x: number, y: number, width: number, height: number][];

/** A rounded rectangle as one a row for the corners and one for all between. */
function roundedRows({ left, top, width, height, radius }: NonNullable<Overlay['outline']>[number]): Rows {
  const round = Math.min(radius, Math.floor(width / 2), Math.floor(height / 2));
  const rows: Rows = [[left, top + round, width, height - 2 * round]];
  for (let row = 0; row < round; row++) {
    const inset = Math.round(round - Math.sqrt(round ** 2 - (round - row - 0.5) ** 2));
    for (const y of [row, height - 1 - row]) rows.push([left + inset, top + y, width - 2 * inset, 1]);
  }
  return rows;
}
