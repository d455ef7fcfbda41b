/*
 * Opens pages in a browser nobody sees and shares one browser among them. Pages and sessions take
 * a hold through `use` and give it back with `release`; when the last hold goes, a timer leads to
 * `stop`. `open` ties a page to its abort signal and to the memory watch of its browser, so that
 * pending work fails when the page is stopped for its memory. Network events are passed on if the
 * caller wants them.
 */
import { findBrowser } from '@vantora/browser/findBrowser.ts';
import { type Page, openPage } from '@vantora/browser/page.ts';
import { type Browser, startBrowser } from '@vantora/browser/startBrowser.ts';

import type { HiddenOptions, HiddenPage, HiddenPages } from '../types.ts';
import { watchMemory } from './watchMemory.ts';

interface HiddenParts {
  chosen?: string;
  hostRule: () => string;
  log: (line: string) => void;
}

/** The browser starts with the first page, ends by itself when none was open for a while, and is replaced when it dies. */
const idleMs = 60_000;

export function createHiddenPages({ chosen, hostRule, log }: HiddenParts) {
  // A promise, so that pages opened at the same moment wait for one start and do not launch a
  // browser each.
  let browser: Promise<Browser> | undefined;
  let idle: NodeJS.Timeout | undefined;
  let used = 0;
  const watches = new WeakMap<Browser, ReturnType<typeof watchMemory>>();

  function start(): Promise<Browser> {
    const starting = startHidden();
    const forget = () => {
      // The check matters when a browser dies late: by then `browser` may hold its successor,
      // which must stay. A failed start is forgotten as well, so the next page tries again.
      if (browser === starting) browser = undefined;
    };
    // Its processes and its folder take a while longer to go, and until then no page would open.
    starting.then(({ client }) => client.gone.addEventListener('abort', forget), forget);
    return starting;
  }

  async function startHidden() {
    const found = await findBrowser({ chosen, hidden: true });
    // `hostRule` is called at each start, so a replacement browser gets the rule that holds by
    // then.
    const started = await startBrowser({ browser: found, flags: [hostRule()], log: (line) => log(`[hidden] ${line}`) });
    // Nobody is there to ask, so no page gets any right.
    await started.client.send('Browser.grantPermissions', { permissions: [] });
    watches.set(
      started,
      watchMemory(started, () => used > 0),
    );
    return started;
  }

  /** Keeps the browser until the answer is called. */
  async function use() {
    clearTimeout(idle);
    // Counted before the browser is awaited, so a start in progress already counts as use.
    used++;
    let held = true;
    const release = () => {
      // Makes a second call harmless. Without it, a session closed twice would lower the count
      // twice and could end the browser under an open page.
      if (!held) return;
      held = false;
      // `unref` keeps the waiting timer from holding the process open.
      if (--used === 0) idle = setTimeout(() => void stop(), idleMs).unref();
    };
    try {
      return { browser: await (browser ??= start()), release };
    } catch (failure) {
      release();
      throw failure;
    }
  }

  async function stop() {
    clearTimeout(idle);
    const ending = browser;
    // Cleared before the wait, so a page opened meanwhile starts a fresh browser and does not get
    // the closing one. A start that failed leaves nothing to close.
    browser = undefined;
    await (await ending?.catch(() => undefined))?.close();
  }

  async function open(options: HiddenOptions, contextId?: string): Promise<HiddenPage> {
    const { signal } = options;
    signal?.throwIfAborted();
    const { browser: used, release } = await use();
    const page = await openPage(used, { ...options, contextId }).catch((failure: unknown) => {
      release();
      throw failure;
    });
    // The hold follows the page's session and not `close`, so it is also given back when the
    // browser dies.
    page.session.gone.addEventListener('abort', release);
    // Present for this browser because `startHidden` stores the watch before its promise resolves.
    const memory = watches.get(used)!;
    memory.start();
    const waiting = new Set<(failure: Error) => void>();
    page.session.on('Inspector.targetCrashed', () => {
      // Without a failure from the memory watch the crash had another cause: the page is not
      // closed here, and `onGone` hearers learn of it.
      const failure = memory.failure();
      if (!failure) return;
      for (const fail of waiting) fail(failure);
      void close();
    });
    // Work on a crashed page might not settle by itself, so its `fail` is kept in `waiting` for
    // the crash handler. Whichever comes first decides; a later result is ignored by the promise.
    const orMemoryStop = <Result>(work: Promise<Result>) =>
      new Promise<Result>((settle, fail) => {
        waiting.add(fail);
        work.then(settle, fail).finally(() => waiting.delete(fail));
      });
    const close = async () => {
      signal?.removeEventListener('abort', abort);
      await page.close();
    };
    const abort = () => void close();
    signal?.addEventListener('abort', abort, { once: true });
    try {
      // Must come before `go`, or the first requests of the page would be missed.
      if (options.onAnswer) await hearAnswers(page, options);
      await orMemoryStop(page.go(options.url));
      signal?.throwIfAborted();
    } catch (failure) {
      await close();
      // After an abort the caller gets the signal's own reason, not the error that closing the
      // page caused in the pending work.
      signal?.throwIfAborted();
      throw failure;
    }
    return {
      run: (script) => orMemoryStop(page.run(script)),
      ask: (form, script) => orMemoryStop(page.ask(form, script)),
      capture: (how) => orMemoryStop(page.capture(how)),
      watch: page.watch,
      resize: page.resize,
      // Goes back to the address the page was opened with, even if it has moved elsewhere since.
      reload: () => orMemoryStop(page.go(options.url)),
      // One page can report both: 'crashed' first, and 'closed' once its session ends.
      onGone(hear) {
        const closed = () => hear('closed');
        page.session.gone.addEventListener('abort', closed);
        const offCrash = page.session.on('Inspector.targetCrashed', () => hear('crashed'));
        return () => {
          page.session.gone.removeEventListener('abort', closed);
          offCrash();
        };
      },
      close,
    };
  }

  const hidden: HiddenPages = {
    open,
    async session() {
      // The session has a hold of its own beside those of its pages, so the browser is not timed
      // out between two of them.
      const { browser: used, release } = await use();
      const { browserContextId } = await used.client.send('Target.createBrowserContext', { disposeOnDetach: true });
      return {
        open: (options) => open(options, browserContextId),
        async close() {
          release();
          await used.client.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {}); // gone with its browser
        },
      };
    },
  };
  return { hidden, stop };
}

async function hearAnswers({ session }: Page, { onAnswer: hear, onLoading }: HiddenOptions) {
  session.on('Network.responseReceived', ({ type, response: { url, status, remoteIPAddress: from } }) =>
    hear?.({ url, status, kind: type, ...(from && { from }) }),
  );
  // Kept by request id because a failed load reports no address. A redirect uses the same id
  // again, so the entry then shows the new address.
  const asked = new Map<string, { url: string; kind: string }>();
  const tell = () => onLoading?.([...asked.values()]);
  session.on('Network.requestWillBeSent', ({ requestId, request, type = 'Other' }) => {
    asked.set(requestId, { url: request.url, kind: type });
    tell();
  });
  session.on('Network.loadingFinished', ({ requestId }) => {
    if (asked.delete(requestId)) tell();
  });
  session.on('Network.loadingFailed', ({ requestId, type }) => {
    // The address is looked up before the entry is deleted. Status 0 marks a request that failed,
    // and the address is empty if its start was not seen.
    hear?.({ url: asked.get(requestId)?.url ?? '', status: 0, kind: type });
    if (asked.delete(requestId)) tell();
  });
  // Comes last, since events begin to flow from here and the handlers must already be listening.
  await session.send('Network.enable', {});
}
