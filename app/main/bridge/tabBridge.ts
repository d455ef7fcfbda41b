/*
 * Lets pages in browser tabs call the registry's handlers and hear its events over HTTP. A tab
 * swaps its link code for a key, posts calls with that key and keeps a stream open for events.
 * Calls and streams of one session share an entry in `pages`, whose abort signal is handed to the
 * handlers. The entry outlives a short gap between streams, so a reload does not break off running
 * work.
 */
import { tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { decodeValue, encodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StudioServer } from '../server/studioServer.ts';
import type { Registry } from './registry.ts';
import { mayHear, whyNotCalled, withoutPerson } from './tabScope.ts';
import type { TabSession, TabSessions } from '../server/tabSessions.ts';

/**
 * How often an open stream gets an empty frame, so that a quiet one still carries bytes.
 */
const stillHereMs = 15_000;
/** A tab that reloads comes back within this time; what it began goes on until then. */
const reloadMs = 10_000;
/** A tab that reads nothing for so long is asleep; it asks for a new stream when it wakes. */
const heldBytes = 16 * 1024 * 1024;

interface TabPage {
  /**
   * Aborted when the tab has stayed away too long or the bridge closes; handlers get its signal.
   */
  life: AbortController;
  /**
   * One send function for each open stream of the session.
   */
  streams: Set<(message: Uint8Array) => void>;
  session: TabSession;
  /**
   * Runs only while no stream is open; a new stream clears it.
   */
  leaving?: NodeJS.Timeout;
}

/**
 * Puts the length in front, in four bytes with the lowest first, so a reader can cut the stream
 * back into messages. Five bytes become 05 00 00 00 and the five, nine in all; an empty message
 * becomes four zeros.
 */
function framed(message: Uint8Array): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(4 + message.length);
  new DataView(whole.buffer).setUint32(0, message.length, true);
  whole.set(message, 4);
  return whole;
}

/**
 * Gives `undefined` both for bytes that do not decode and for a value that is no array, and the
 * route answers either with 400.
 */
function readMessage(body: Uint8Array): unknown[] | undefined {
  try {
    const message = decodeValue(body);
    return Array.isArray(message) ? (message as unknown[]) : undefined;
  } catch {
    return undefined;
  }
}

/** The registry's handlers for pages in an ordinary browser tab: only what the table allows them. */
export function createTabBridge({ registry, tabs }: { registry: Registry; tabs: TabSessions }) {
  const pages = new Map<string, TabPage>();

  function pageOf(session: TabSession): TabPage {
    const known = pages.get(session.id);
    if (known) return known;
    const page = { life: new AbortController(), streams: new Set<(message: Uint8Array) => void>(), session };
    pages.set(session.id, page);
    return page;
  }

  async function call(session: TabSession, [channel, ...args]: unknown[]): Promise<unknown> {
    // An unknown channel, one closed to tabs and one without a handler all end in the same
    // refusal. `whyNotCalled` is asked after that, and the handler runs last.
    const handler = typeof channel === 'string' && registry.isForTabs(channel) ? registry.find(channel) : undefined;
    if (typeof channel !== 'string' || !handler) throw new Refusal('This works in the app’s own window only.');
    const why = whyNotCalled(session, channel, args);
    if (why) throw new Refusal(why);
    const sender = {
      kind: 'tab' as const,
      sessionId: session.id,
      ...(session.projectPath !== undefined && { projectPath: session.projectPath }),
    };
    return handler({ sender, signal: pageOf(session).life.signal }, ...args);
  }

  function listen(session: TabSession): ReadableStream<Uint8Array> {
    const page = pageOf(session);
    // Without this, a tab that lost its stream and came back after 4 seconds would still be ended
    // at 10, with its new stream open.
    clearTimeout(page.leaving);
    // `start` puts the real function here while the stream is being built. `cancel` reads the
    // variable only when it is called, so it gets that one.
    let stop = () => undefined as void;
    return new ReadableStream<Uint8Array>(
      {
        start(controller) {
          const send = (message: Uint8Array) => {
            controller.enqueue(message);
            // `desiredSize` is what is left of `heldBytes` after all unread bytes. At zero or
            // below the stream ends, though what is queued can still be read.
            if ((controller.desiredSize ?? 0) > 0) return;
            // Has to come before `close`: it takes `send` out of the set and stops the beat, and
            // enqueuing on a closed controller would throw.
            stop();
            controller.close();
          };
          const beat = setInterval(() => send(framed(new Uint8Array())), stillHereMs).unref();
          stop = () => {
            clearInterval(beat);
            page.streams.delete(send);
            // Another stream of the same session is still open, so the page stays.
            if (page.streams.size > 0) return;
            page.leaving = setTimeout(() => {
              // Out of the map before the abort, so whatever the abort sets off finds no dying
              // page there.
              pages.delete(session.id);
              page.life.abort();
            }, reloadMs).unref();
          };
          page.streams.add(send);
          send(framed(new Uint8Array())); // the headers leave with the first bytes
        },
        cancel: () => stop(),
      },
      { highWaterMark: heldBytes, size: (message) => message.length },
    );
  }

  return {
    install(server: StudioServer) {
      server.slot('tabBridge', (routes) => {
        routes.post(tabBridgePaths.session, async (context) => {
          const key = tabs.takeKey(await context.req.text(), context.req.raw, server.port);
          return key === undefined ? context.text('This link has been used or is too old.', 403) : context.text(key);
        });
        routes.post(tabBridgePaths.call, async (context) => {
          const session = tabs.callerOf(context.req.raw);
          if (!session) return context.text('forbidden', 403);
          const message = readMessage(new Uint8Array(await context.req.arrayBuffer()));
          if (!message) return context.text('The call was cut off on its way.', 400);
          try {
            return context.body(encodeValue(await call(session, message)));
          } catch (failure) {
            // The failure travels encoded like an answer, and status 422 tells the tab to throw
            // it.
            return context.body(encodeValue(failure), 422);
          }
        });
        routes.get(tabBridgePaths.events, (context) => {
          const session = tabs.callerOf(context.req.raw);
          return session
            ? context.body(listen(session), 200, { 'cache-control': 'no-store' })
            : context.text('forbidden', 403);
        });
      });
    },

    emit(channel: string, payload: unknown) {
      if (pages.size === 0 || !registry.isForTabs(channel)) return;
      const messageWith = (told: unknown) => framed(encodeValue([channel, told]));
      // Encoded once, however many tabs hear it.
      const message = messageWith(payload);
      // Whoever was turned away for want of a sign-in comes back with it.
      const forOthers = channel === 'account:event' ? messageWith(withoutPerson(payload as AccountState)) : undefined;
      for (const { session, streams } of pages.values()) {
        const heard = mayHear(session, payload) ? message : forOthers;
        // Loops over a copy, because a `send` that fills its stream removes itself from the set.
        if (heard) for (const send of [...streams]) send(heard);
      }
    },

    close() {
      for (const page of pages.values()) {
        // A waiting timer would otherwise fire later for a page that is already ended here.
        clearTimeout(page.leaving);
        page.life.abort();
      }
      pages.clear();
    },
  };
}
