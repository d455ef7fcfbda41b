import { decodeValue } from '@vantora/studio-contracts/bridge/values.ts';

/**
 * How the page in an ordinary browser tab reaches the main process.
 *
 * 1. The tab opens a link with `?code=`. The server answers the page and a cookie with which the tab may read.
 * 2. `POST session` with the text of the code, once: the answer's text is the tab's key. It belongs into the tab's own
 *    storage, for cookies are shared with every other program that serves pages on this computer.
 * 3. `POST call` with `encodeValue([channel, ...args])`: 200 with `encodeValue(answer)`, or 422 with `encodeValue(error)`.
 *    Any other status has a sentence as plain text.
 * 4. `GET events` never ends: each message is its length (u32, little endian) and `encodeValue([channel, payload])`;
 *    length 0 only keeps the line open.
 *
 * Every request of the page to its own origin carries `authorization: Bearer KEY`.
 */
export const tabBridgePaths = {
  session: '/desktop-bridge/session',
  call: '/desktop-bridge/invoke',
  events: '/desktop-bridge/events',
};

/** Ends with the stream; a stream that breaks off throws, and the page may ask for a new one. */
export async function readTabEvents(
  stream: ReadableStream<Uint8Array>,
  hear: (channel: string, payload: unknown) => void,
): Promise<void> {
  const reader = stream.getReader();
  let held = new Uint8Array();
  for (;;) {
    const { value, done } = await reader.read();
    if (done) return;
    const joined = new Uint8Array(held.length + value.length);
    joined.set(held);
    joined.set(value, held.length);
    held = joined;
    for (;;) {
      const length = held.length < 4 ? Infinity : new DataView(held.buffer, held.byteOffset).getUint32(0, true);
      if (held.length < 4 + length) break;
      const message = held.slice(4, 4 + length);
      held = held.slice(4 + length);
      if (length > 0) hear(...(decodeValue(message) as [string, unknown]));
    }
  }
}
