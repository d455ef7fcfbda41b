/*
 * Turns a page target that waits for its start into a window object for the rest of the shell. The
 * watcher script in the page calls a binding; `watch` parses each call and hands it to `hearNews`,
 * which passes it to the guard, the events or the placing. Protocol events and these calls keep
 * shared flags such as `loading`, `leaving` and `focused`, which the window's methods read. Setup
 * is not awaited here: its outcome is in `begun`. Only `ended` marks the window as closed, so the
 * owner must call it once the target is gone.
 */
import type { Client, Session } from '@vantora/browser/client.ts';
import { evaluate, within } from '@vantora/browser/page.ts';

import type { PageNews } from '../page/watchPage.ts';
import { watcherBinding, watcherScript, watcherWorld } from '../page/pageScripts.ts';
import type { AppWindow, PageInput, WindowOptions } from '../types.ts';
import { createWindowEvents } from './events.ts';
import { logPageErrors } from './logPageErrors.ts';
import { guardNavigation } from './navigationGuard.ts';
import type { NativeWindow } from './nativeWindow.ts';
import { createPlacing } from './placing.ts';
import { tellMenuKeys } from './watcherWorld.ts';
import { watchAnswers } from './watchAnswers.ts';

export interface WindowParts {
  id: string;
  client: Client;
  session: Session;
  /**
   * Serves as the id of the page's main frame too, for the navigation guard and the error log.
   */
  targetId: string;
  options: WindowOptions;
  /**
   * Where the guard gives no answer, the main frame may load documents of this origin only; other
   * frames may load any.
   */
  origin: string;
  /** The address of its page. */
  address: string;
  bridgeScript: string;
  dark: () => boolean;
  /** Unseen windows have none; their size is set instead. */
  zoom?: (targetId: string, factor: number) => Promise<void>;
  native: () => Promise<NativeWindow | undefined>;
  menuKeys: () => string[];
  onMenuKey: (window: AppWindow, key: string) => Promise<void>;
  log: (line: string) => void;
}

/**
 * Bounds `run` and `capture`, so that a page that hangs cannot keep their callers waiting.
 */
const answerWithinMs = 10_000;

/** Takes over a page that waits for its start; it begins once it is guarded, placed and has its bridge. */
export function createAppWindow(parts: WindowParts) {
  const { id, client, session, targetId, options, origin, log } = parts;
  const guard = options.guard ?? {};
  const events = createWindowEvents(log);
  const placing = createPlacing({
    client,
    targetId,
    minimum: options.minimum,
    native: parts.native,
    changed: (placed) => events.tell('placed', placed),
  });
  let closed = false;
  let focused = false;
  let crashedInFront = false;
  let zoomed = 1;
  let loading = true;
  /** The shell loads the page anew, so its leave needs no question. */
  let leaving = false;
  let asker: (() => Promise<boolean>) | undefined;
  // The question now open, which later calls join. It is cleared on yes, no or failure alike, so
  // that the next press asks anew.
  let asking: Promise<boolean> | undefined;

  const run = <Answer>(script: string, { pressed = false } = {}) =>
    evaluate<Answer>(session, script, { timeoutMs: answerWithinMs, pressed });
  // Without `parts.zoom`, a smaller page is drawn at a higher scale: at a width of 1200 and a zoom
  // of 1.5 the page lays itself out 800 wide, and its picture is still 1200 wide.
  async function applyZoom() {
    if (parts.zoom) return parts.zoom(targetId, zoomed);
    const { width, height } = placing.placed;
    const size = { width: Math.round(width / zoomed), height: Math.round(height / zoomed) };
    await session.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: zoomed, mobile: false });
  }
  const closeNow = () => client.send('Target.closeTarget', { targetId }).catch(() => {});

  /** Many presses of the close button are one question. */
  async function askAndClose() {
    // Without an asker the answer is yes. An asker that fails rejects for everyone who joined, and
    // the window stays open.
    const may = await (asking ??= (asker?.() ?? Promise.resolve(true)).finally(() => (asking = undefined)));
    if (may) await closeNow();
    return may;
  }

  const window: AppWindow = {
    id,
    on: events.on,
    // A getter, like those below: a plain property would keep the value from when the object was
    // built.
    get closed() {
      return closed;
    },
    get focused() {
      return focused;
    },
    get visible() {
      return !closed && placing.shown;
    },
    get placed() {
      return placing.placed;
    },
    get normalBounds() {
      return placing.normalBounds;
    },
    place: placing.place,
    setMinimum: placing.setMinimum,
    setOverlay: placing.setOverlay,
    hide: placing.hide,
    async show({ focus } = { focus: true }) {
      await placing.show();
      if (focus) await client.send('Target.activateTarget', { targetId });
    },
    async setZoom(factor) {
      // Kept as well as applied, because each later load applies it again unless it is 1.
      zoomed = factor;
      await applyZoom();
    },
    askBeforeClose: (ask) => void (asker = ask),
    // True means that the closing was allowed and requested; `closed` itself follows with `ended`.
    // Called without an argument, it does not ask.
    async close({ ask } = { ask: false }) {
      if (closed) return true;
      if (ask) return askAndClose();
      await closeNow();
      return true;
    },
    async loaded() {
      // Looks again after each wake, since a `reload` may have begun meanwhile. The closing wakes
      // it too, as a closed window will not load any more.
      while (loading && !closed)
        await new Promise<void>((done) => [events.on('loaded', done), events.on('closed', done)]);
    },
    async reload() {
      // Both flags are set before the command goes out, because the page's question about leaving
      // can arrive before its answer does.
      leaving = true;
      loading = true;
      await session.send('Page.reload', {});
    },
    run,
    async textStep(step) {
      // The browser runs the command itself; the key is one that does nothing.
      await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Unidentified', commands: [step] });
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Unidentified' });
    },
    async capture(type = 'png') {
      const taken = session.send('Page.captureScreenshot', { format: type });
      return Buffer.from((await within(taken, answerWithinMs, 'The window gave no picture')).data, 'base64');
    },
    async metrics() {
      // Measuring has to be on before the metrics are read. One that the browser does not list
      // counts as 0.
      await session.send('Performance.enable', {});
      const { metrics } = await session.send('Performance.getMetrics');
      const value = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? 0;
      return { cpuSeconds: value('ProcessTime'), heapBytes: value('JSHeapUsedSize') };
    },
  };

  // The type demands a handler for each kind of news, so a new kind in `PageNews` does not compile
  // until it is handled here.
  const hearNews: { [News in PageNews['news']]: (news: Extract<PageNews, { news: News }>) => void } = {
    input: ({ input }) => guard.input?.(input as PageInput),
    newWindow: ({ url }) => guard.newWindow?.(url),
    menuKey: ({ key }) =>
      void parts.onMenuKey(window, key).catch((failure: unknown) => log(`[menu] ${String(failure)}`)),
    focus(news) {
      // Assigns the outer `focused`, and does so before the event, so that a listener that reads
      // `window.focused` finds the new value.
      ({ focused } = news);
      events.tell(focused ? 'focus' : 'blur', undefined);
      placing.look();
    },
    fullscreen: ({ full }) => events.tell('pageFullscreen', full),
    resize: () => placing.look(),
  };
  /** Keys and presses in a frame of another site reach its own watcher only. */
  function watch(one: Session, { runImmediately = false } = {}) {
    // Listens before the binding is added below, so that no early call is lost. Calls of other
    // bindings in the session are passed over.
    one.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== watcherBinding) return;
      const news = JSON.parse(payload) as PageNews;
      try {
        hearNews[news.news](news as never);
      } catch (failure) {
        log(`[window] ${news.news}: ${String(failure)}`);
      }
    });
    return Promise.all([
      one.send('Page.addScriptToEvaluateOnNewDocument', {
        source: watcherScript,
        worldName: watcherWorld,
        runImmediately,
      }),
      one.send('Runtime.enable'),
      one.send('Runtime.addBinding', { name: watcherBinding, executionContextName: watcherWorld }),
    ]);
  }
  // A frame's document may be running already, so the watcher must start in it at once and not
  // only in the next one. Its news reaches the same handlers as the main page's.
  const onFrame = (frame: Session) => void watch(frame, { runImmediately: true }).catch(() => {}); // it has gone again
  logPageErrors(session, targetId, log);
  const tellKeys = () => tellMenuKeys({ session, targetId }, parts.menuKeys()).catch(() => {}); // the page is leaving
  session.on('Page.loadEventFired', () => {
    void tellKeys();
    // Cleared before `loaded` is told, or those who wait in `loaded()` would wake, see it still
    // set and wait again.
    loading = leaving = false;
    // A page may hold back its closing only after the person, or this, has touched it.
    run('0', { pressed: true }).catch(() => {});
    // A page that comes back from a crash has lost its keys to the browser's own shortcuts.
    if (crashedInFront) session.send('Page.bringToFront').catch(() => {});
    crashedInFront = false;
    if (zoomed !== 1) applyZoom().catch(() => {});
    events.tell('loaded', undefined);
  });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    // A page may leave by itself during a reload or when there is no asker. Otherwise it is held,
    // and `askAndClose` closes the window if the answer is yes. Every other dialog, such as an
    // alert, is dismissed at once.
    const leavesFreely = type === 'beforeunload' && (leaving || !asker);
    session.send('Page.handleJavaScriptDialog', { accept: leavesFreely }).catch(() => {});
    if (type === 'beforeunload' && !leavesFreely)
      void askAndClose().catch((failure: unknown) => log(`[window] ${String(failure)}`));
  });
  session.on('Inspector.targetCrashed', () => (crashedInFront = focused));
  const stopWatching = watchAnswers(session, events.tell);

  // Reads `dark` anew at each call, so the owner can call it again when the colours change.
  const theme = () =>
    session.send('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: parts.dark() ? 'dark' : 'light' }],
    });
  // All sent at once: each answer awaited would delay the first picture. The scripts go first, since `Runtime.enable`
  // lets the waiting document begin its worlds, and what comes later is for the next document only.
  const begun = Promise.all([
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: parts.bridgeScript }),
    watch(session),
    session.send('Page.enable'),
    session.send('Inspector.enable'),
    theme(),
    guardNavigation(session, { origin, mainFrame: targetId, guard, onFrame, log }, client.session),
    placing.start(options),
    session.send('Runtime.runIfWaitingForDebugger'),
    session.send('Page.navigate', { url: parts.address }),
  ]);

  return {
    window,
    session,
    targetId,
    guard,
    begun,
    tellKeys,
    theme,
    ended() {
      // The flags change before the event, so that its listeners, and the loop in `loaded`, see a
      // closed window.
      closed = true;
      focused = false;
      stopWatching();
      placing.stop();
      events.tell('closed', undefined);
    },
  };
}
