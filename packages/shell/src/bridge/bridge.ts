/*
 * Joins the pages in the app's windows to this process over WebSockets taken from the app's own
 * HTTP server. A call arrives as an encoded id, channel and arguments, goes to the handler
 * registered for that channel, and its result returns on the same socket under the same id. Events
 * travel the other way with id 0. Sockets are grouped by window id, and events emitted before a
 * window's page first connects wait in a queue. The server must already be listening when it is
 * attached, because its port is read then and the browser's host rule is built from it.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, Server } from 'node:http';
import type { AddressInfo } from 'node:net';

import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { decodeValue, encodeValue, encodeValuePieces } from '@vantora/studio-contracts/bridge/values.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import { type WebSocket, WebSocketServer } from 'ws';

import type { AppWindow, Bridge, BridgeHandler } from '../types.ts';

const host = 'studio.localhost';
const socketPath = '/desktop-bridge/window';
/** Where a window goes before its page. */
export const firstPath = '/shell-window/';
const cookieName = 'vantora-window';
/** Recordings and pictures cross in one piece. */
const largestMessage = 2 ** 30;

interface BridgeParts {
  /** The open windows, by id. */
  windows: ReadonlyMap<string, unknown>;
  log: (line: string) => void;
}

/** Calls and events between the windows and this process: one socket for each page, on the app's own server. */
export function createBridge({ windows, log }: BridgeParts) {
  // Any program can reach the server. The key goes into a cookie that no script reads and no command line shows.
  const key = randomBytes(32).toString('base64url');
  const origin = `http://${host}`;
  const handlers = new Map<string, BridgeHandler>();
  const sockets = new Map<string, Set<WebSocket>>();
  /** Events for a window whose page has not connected yet. */
  const early = new Map<string, Uint8Array[]>();
  // With noServer the acceptor opens no port of its own and sees a connection only when the
  // upgrade listener hands one over.
  const acceptor = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: largestMessage });
  let port = 0;

  // The Host header must match exactly, without a port. A missing cookie becomes an empty text,
  // whose length differs from the key's 43 characters, so isSame answers false.
  const admits = ({ headers }: IncomingMessage) => {
    const given = headers.cookie?.split('; ').find((cookie) => cookie.startsWith(`${cookieName}=`));
    return headers.host === host && isSame(given?.slice(cookieName.length + 1) ?? '', key);
  };

  function accept(socket: WebSocket, windowId: string) {
    const gone = new AbortController();
    const group = sockets.get(windowId) ?? new Set();
    sockets.set(windowId, group.add(socket));
    // Nothing here awaits, so queued frames leave in the order they were emitted and ahead of
    // later events. The first socket takes them all.
    for (const frame of early.get(windowId) ?? []) socket.send(frame);
    early.delete(windowId);
    socket.on('close', () => {
      group.delete(socket);
      // Handlers still working for this page learn through their event's signal that the caller
      // has gone.
      gone.abort();
    });
    socket.on('error', (failure) => log(`[bridge] ${failure.message}`));
    hearWholeMessages(socket, (message) => {
      void answer(socket, message, { sender: { kind: 'window', windowId }, signal: gone.signal });
    });
  }

  async function answer(socket: WebSocket, message: Buffer, event: CallEvent) {
    // Stays 0 until the message is decoded. A message that cannot be decoded is therefore logged
    // and gets no reply, since there is no id to reply to.
    let id = 0;
    let channel = '';
    const reply = (done: boolean, value: unknown) => {
      if (!id || socket.readyState !== socket.OPEN) return;
      const pieces = encodeValuePieces([id, done, value]);
      // The page receives one message.
      for (const [at, piece] of pieces.entries()) socket.send(piece, { fin: at === pieces.length - 1 });
    };
    try {
      let args: unknown[];
      [id, channel, args] = decodeValue(message) as [number, string, unknown[]];
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers ${channel}.`);
      // A handler that throws or rejects ends in the catch, and so does a result that fails to
      // encode; the page then gets a reply with done set to false.
      reply(true, await handler(event, ...args));
    } catch (failure) {
      if (!id) log(`[bridge] ${channel}: ${String(failure)}`);
      reply(false, failure instanceof Error ? failure : new Error(String(failure)));
    }
  }

  const bridge: Bridge = {
    origin,
    admits,
    attach(server: Server) {
      port = (server.address() as AddressInfo).port;
      // The listeners found here are called from the new one, so a window's first address is
      // answered before the app's own routes see it.
      const others = server.listeners('request');
      server.removeAllListeners('request');
      server.on('request', (request, response) => {
        // Without contents the window stays as it is, until its page is guarded and may load.
        if (request.headers.host === host && request.url?.startsWith(firstPath)) response.writeHead(204).end();
        else for (const answer of others) answer.call(server, request, response);
      });
      server.on('upgrade', (request, socket, head) => {
        socket.on('error', () => {}); // whoever asked has gone
        if (!request.url?.startsWith(`${socketPath}?`)) {
          // Another upgrade listener may want this path. When this is the only one, nobody else
          // would end the socket.
          if (server.listenerCount('upgrade') === 1) socket.destroy();
          return;
        }
        // The slice leaves a text such as "?window=7", and URLSearchParams skips the leading
        // question mark.
        const windowId = new URLSearchParams(request.url.slice(socketPath.length)).get('window') ?? '';
        if (!admits(request) || request.headers.origin !== origin || !windows.has(windowId)) {
          const from = request.headers.origin;
          log(`[ipc] refused a socket from ${from?.slice(0, 200) ?? 'another program'}`);
          // Browsers send the text "null" for a page with an opaque origin, which is different
          // from sending no Origin header.
          noteGuardRefusal('ipc', from === undefined ? 'no-frame' : from === 'null' ? 'opaque' : 'other-origin');
          socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n');
          return;
        }
        acceptor.handleUpgrade(request, socket, head, (accepted) => accept(accepted, windowId));
      });
    },
    serve(added) {
      for (const [channel, handler] of Object.entries(added)) {
        // The throw comes in mid-loop, so entries before the clashing one stay registered.
        if (handlers.has(channel)) throw new Error(`${channel} has a handler already.`);
        handlers.set(channel, handler);
      }
    },
    emit(channel, payload, to) {
      // Id 0 marks an event, so a call needs another id to get its reply. The frame is encoded
      // once, however many windows receive it.
      const frame = encodeValue([0, channel, payload]);
      if (to) send(to.id, frame);
      else for (const windowId of windows.keys()) send(windowId, frame);
    },
  };

  function send(windowId: string, frame: Uint8Array) {
    const group = sockets.get(windowId);
    // A group whose sockets have closed is still a group: events are queued only until the first
    // connection, not between two pages of one window.
    if (group) for (const socket of group) socket.send(frame);
    else if (windows.has(windowId)) early.set(windowId, [...(early.get(windowId) ?? []), frame]);
  }

  return {
    bridge,
    /** Where the windows' names lead. */
    hostRule: () => {
      if (!port) throw new Error('The shell was given no server.');
      return `--host-resolver-rules=MAP *.localhost 127.0.0.1:${port}`;
    },
    cookie: { name: cookieName, value: key, url: origin, httpOnly: true, sameSite: 'Strict' } as const,
    socketOf: (windowId: string) => `${socketPath}?window=${windowId}`,
    forget(window: AppWindow) {
      for (const socket of sockets.get(window.id) ?? []) socket.terminate();
      sockets.delete(window.id);
      early.delete(window.id);
    },
    close: () => acceptor.close(),
  };
}

/** A text tells the length of a message that follows in pieces. */
function hearWholeMessages(socket: WebSocket, hear: (message: Buffer) => void) {
  let coming: { message: Buffer; filled: number } | undefined;
  socket.on('message', (data: Buffer, isBinary) => {
    if (!isBinary) {
      const length = Number(data.toString());
      // The negated test also catches NaN, from a text that is no number. 1009 is the WebSocket
      // code for a message that is too big.
      if (!(length > 0 && length <= largestMessage)) return socket.close(1009);
      coming = { message: Buffer.alloc(length), filled: 0 };
    } else if (coming) {
      const { message } = coming;
      // copy returns the number of bytes it wrote and stops at the end of the target. An announced
      // length of 10 with pieces of 4, 4 and 2 bytes fills to 4, 8 and 10, and only then is the
      // message heard.
      coming.filled += data.copy(message, coming.filled);
      if (coming.filled < message.length) return;
      coming = undefined;
      hear(message);
    } else hear(data);
  });
}

function isSame(given: string, wanted: string) {
  const [one, other] = [Buffer.from(given), Buffer.from(wanted)];
  // timingSafeEqual throws on buffers of different lengths, so the lengths are compared first.
  return one.length === other.length && timingSafeEqual(one, other);
}
