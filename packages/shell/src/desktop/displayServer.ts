/*
 * Connects to the X display on Linux and wraps the raw protocol client in promises. Windows are
 * described by properties, which are looked up by atom, the number the server gives a name; text
 * and number lists are both read that way. Requests to the window manager go out as events on the
 * root window, while idle time, displays and shapes come from protocol extensions. A failed
 * connection is logged and gives undefined, so callers have to cope without a display.
 */
import type { XClient, XShape } from 'x11';

import type { Display } from '../types.ts';
import type { Bounds } from '@vantora/studio-contracts/units.ts';

export interface DisplayServer {
  /**
   * The raw client, for requests that have no method here, such as the clipboard's.
   */
  client: XClient;
  root: number;
  atom(name: string): Promise<number>;
  /** 32-bit numbers; empty when the window has no such property. */
  numbers(window: number, name: string): Promise<number[]>;
  text(window: number, name: string): Promise<string>;
  /** A request to the window manager about a window. */
  askManager(window: number, name: string, ...details: number[]): Promise<void>;
  shape(): Promise<XShape>;
  /**
   * Milliseconds since the last input from the user.
   */
  idleMs(): Promise<number>;
  displays(): Promise<Display[]>;
  close(): void;
}

type Answer<Value> = (failure: Error | null, value: Value) => void;

/** Turns a callback into a promise. */
export const asked = <Value>(ask: (answer: Answer<Value>) => void) =>
  new Promise<Value>((done, fail) => ask((failure, value) => (failure ? fail(failure) : done(value))));

/** What the browser cannot ask of an X display. Undefined where there is none, as on macOS, Windows and pure Wayland. */
export async function connectDisplay(log: (line: string) => void): Promise<DisplayServer | undefined> {
  if (process.platform !== 'linux' || !process.env.DISPLAY) return undefined;
  try {
    const { createClient } = await import('x11');
    const { client, screen } = await new Promise<{ client: XClient; screen: { root: number }[] }>((done, fail) => {
      createClient((failure, display) => (failure ? fail(failure) : done(display))).on('error', fail);
    });
    // Once the connection stands, the promise above is settled and its fail has no effect, so
    // later errors are logged here.
    client.on('error', (failure) => log(`[display] ${failure?.message}`));
    return describe(client, screen[0]!.root);
  } catch (failure) {
    log(`[display] ${String(failure)}`);
    return undefined;
  }
}

function describe(client: XClient, root: number): DisplayServer {
  const atoms = new Map<string, Promise<number>>();
  const atom = (name: string) => {
    // The promise itself is kept, so requests for one name at the same time share a single
    // question. False lets the server create an atom that does not exist yet.
    const known = atoms.get(name) ?? asked<number>((answer) => client.InternAtom(false, name, answer));
    atoms.set(name, known);
    return known;
  };
  const property = async (window: number, name: string) => {
    const id = await atom(name);
    // The first 0 leaves the property in place and the type 0 accepts whatever type it has. The
    // length counts units of four bytes, so up to 4 MiB are read.
    return (await asked<{ data: Buffer }>((answer) => client.GetProperty(0, window, id, 0, 0, 1 << 20, answer))).data;
  };
  const numbers = async (window: number, name: string) => {
    const data = await property(window, name);
    // 16 bytes give four numbers; bytes left over at the end that do not fill a number are
    // ignored.
    return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
  };
  return {
    client,
    root,
    atom,
    numbers,
    text: async (window, name) => (await property(window, name)).toString(),
    async askManager(window, name, ...details) {
      // An X event has exactly 32 bytes. The details start at byte 12, which leaves room for five;
      // a sixth would fall outside the buffer and throw.
      const message = Buffer.alloc(32);
      message.writeUInt8(33, 0); // client message
      message.writeUInt8(32, 1);
      message.writeUInt32LE(window, 4);
      message.writeUInt32LE(await atom(name), 8);
      details.forEach((detail, index) => message.writeUInt32LE(detail, 12 + index * 4));
      // The mask joins SubstructureRedirect and SubstructureNotify, the events by which a window
      // manager hears requests on the root window.
      client.SendEvent(root, false, 0x180000, message);
    },
    shape: () => asked<XShape>((answer) => client.require('shape', answer)),
    async idleMs() {
      const saver = await asked<{ QueryInfo(window: number, answer: Answer<{ idle: number }>): void }>((answer) =>
        client.require('screen-saver', answer),
      );
      return (await asked<{ idle: number }>((answer) => saver.QueryInfo(root, answer))).idle;
    },
    async displays() {
      const xinerama = await asked<{
        QueryScreens(answer: Answer<{ x: number; y: number; width: number; height: number }[]>): void;
      }>((answer) => client.require('xinerama', answer));
      const screens = await asked<{ x: number; y: number; width: number; height: number }[]>((answer) =>
        xinerama.QueryScreens(answer),
      );
      // Only the first four numbers are used. Without the property the defaults reach without end,
      // and each display's work area is the whole display.
      const [left = 0, top = 0, width = Infinity, height = Infinity] = await numbers(root, '_NET_WORKAREA');
      return screens.map(({ x, y, ...size }, index) => {
        const bounds = { left: x, top: y, ...size };
        // The first screen in the server's list counts as the primary one.
        return { bounds, workArea: common(bounds, { left, top, width, height }), primary: index === 0 };
      });
    },
    close: () => client.terminate(),
  };
}

/** The work area is told for all displays together. */
function common(one: Bounds, other: Bounds): Bounds {
  // The overlap of both areas. A display at left 1920, top 0, sized 1920 by 1080, and a common
  // area at left 0, top 30, sized 3840 by 1050, give left 1920, top 30, width 1920 and height
  // 1050.
  const left = Math.max(one.left, other.left);
  const top = Math.max(one.top, other.top);
  return {
    left,
    top,
    width: Math.min(one.left + one.width, other.left + other.width) - left,
    height: Math.min(one.top + one.height, other.top + other.height) - top,
  };
}
