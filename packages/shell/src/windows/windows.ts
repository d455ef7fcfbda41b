/*
 * Opens the app's windows, and one guest window at a time, in a shared browser, and keeps the
 * table of open windows in step with what the browser reports. `start` has to get through its
 * setup before anything can open. Each opening puts an entry in `awaited` before it asks for the
 * window; the attach handler passes the new session to the matching entry and closes tabs that
 * nobody awaits. `openAs` then builds the app window and adds it to `open`, from which `forget`
 * removes it when its target is destroyed, its opening fails or the browser ends.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';

import { within } from '@vantora/browser/page.ts';
import type { Browser } from '@vantora/browser/startBrowser.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { downloadsFolder } from '@vantora/system/paths/downloadsFolder.ts';

import { type createBridge, firstPath } from '../bridge/bridge.ts';
import type { DisplayServer } from '../desktop/displayServer.ts';
import type { createMenus } from '../menus/menus.ts';
import { bridgeScript } from '../page/pageScripts.ts';
import type { AppWindow, Download, Right, ShellOptions, WindowOptions, Windows } from '../types.ts';
import { createAppWindow } from './appWindow.ts';
import { type GuestOptions, openGuestTarget, startGuest } from './guestWindow.ts';
import { keepFocus } from './keepFocus.ts';
import { findNativeWindow, type NativeWindow } from './nativeWindow.ts';
import { openWhileStarting, openWindow } from './openWindow.ts';
import { createZoom } from './zoom.ts';
import { permitOnly, startWindowBrowser } from './windowBrowser.ts';

export type OpenWindow = ReturnType<typeof createAppWindow>;
type Attached = { sessionId: string; targetId: string };

const opensWithinMs = 15_000;

interface WindowsParts {
  shell: ShellOptions;
  /** Without it the same windows open where nobody sees them. */
  visible: boolean;
  bridge: ReturnType<typeof createBridge>;
  open: Map<string, OpenWindow>;
  menus: ReturnType<typeof createMenus>;
  dark: () => boolean;
  display: () => Promise<DisplayServer | undefined>;
}

export function createWindows({ shell, visible, bridge, open, menus, dark, display }: WindowsParts) {
  const { log } = shell;
  const { origin } = bridge.bridge;
  const firstAddress = `${origin}${firstPath}`;
  // Keys are window ids, or the whole address for a guest. Insertion order matters, because the
  // attach handler sometimes takes the oldest key.
  const awaited = new Map<string, (attached: Attached) => void>();
  const rights = new Set<Right>(['clipboard-write']);
  const downloadHearers = new Set<(download: Download) => void>();
  let browser: Browser | undefined;
  /** It came with the browser, and waits for whoever opens a window first. */
  let ready: { id: string; attached: Promise<Attached> } | undefined;
  let zoom: ReturnType<typeof createZoom> | undefined;
  let downloads: Promise<string> | undefined;

  async function start(begun?: () => void): Promise<Browser> {
    const first = randomUUID();
    const answers = new AbortController();
    let isOpening = Promise.resolve(false);
    const started = await startWindowBrowser(shell, bridge, {
      dark: dark(),
      visible,
      begun(program) {
        if (visible) isOpening = openWhileStarting(program, `${firstAddress}${first}`, answers.signal);
        begun?.();
      },
    }).finally(() => answers.abort());
    const { client } = started;
    // Has to be registered before auto-attach is switched on below: the browser then reports the
    // window that is already there, and the handler looks for takers only in `awaited`.
    ready = (await isOpening) ? { id: first, attached: expect(first) } : undefined;
    client.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, url, targetId, openerId } }) => {
      const session = client.session(sessionId);
      // A guest is matched by its whole address, an app window by what follows `firstAddress`: for
      // `firstAddress` plus `abc` the key is `abc`.
      const known = awaited.has(url) ? url : url.slice(firstAddress.length);
      // The first window has lost its address by now, and an unseen one never had any.
      const isFirst = !openerId && (!visible || awaited.has(first));
      const id = isFirst ? [...awaited.keys()][0] : visible ? known : '';
      const take = type === 'page' ? awaited.get(id ?? '') : undefined;
      // A taken page is still paused at this point; resuming it is left to whoever awaited it.
      if (take) return take({ sessionId, targetId });
      // Everything waits for its start. A stray tab must begin before it may end, or the page that opened it stands still.
      session
        .send('Runtime.runIfWaitingForDebugger')
        .then(() => (type === 'page' ? closeStray(targetId, url, openerId) : undefined))
        .catch(() => {});
    });
    client.on('Target.targetDestroyed', ({ targetId }) => forget(targetId));
    watchDownloads(started);
    await Promise.all([
      equip(started),
      client.send('Target.setDiscoverTargets', { discover: true }),
      client.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    ]);
    // Set only after cookies, rights and auto-attach are in place, since `openAs` and `openGuest`
    // take its presence as the sign that they may go ahead.
    browser = started;
    zoom = visible ? createZoom(client, join(shell.dataFolder, 'browser-zoom')) : undefined;
    void started.ended.then(() => {
      browser = undefined;
      for (const id of open.keys()) forget(id);
    });
    return started;
  }

  async function saveInDownloads({ client }: Browser) {
    const downloadPath = await (downloads ??= downloadsFolder());
    await client.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath, eventsEnabled: true });
  }

  /** What its profile has to know. It forgets that with its last window. */
  const equip = (started: Browser) =>
    Promise.all([
      started.client.send('Storage.setCookies', { cookies: [bridge.cookie] }),
      permitOnly(started, origin, rights),
      saveInDownloads(started),
    ]);

  const expect = (key: string) =>
    new Promise<Attached>((done) =>
      awaited.set(key, (attached) => {
        // An entry serves one target. Left in place, it would also catch the next one that
        // matches, and that one would never be started.
        awaited.delete(key);
        done(attached);
      }),
    );

  async function closeStray(targetId: string, url: string, openerId?: string) {
    const opener = [...open.values()].find(({ targetId: id }) => id === openerId);
    // The opener's guard hears of http and https addresses only; the tab itself is closed in
    // either case.
    if (opener && /^https?:/.test(url)) opener.guard.newWindow?.(url);
    await browser?.client.send('Target.closeTarget', { targetId });
  }

  // Takes a window id or a target id, because the browser names targets while failed openings name
  // ids. The entry is deleted first, so a second call for the same window finds nothing and
  // `ended` is not called twice.
  function forget(target: string) {
    for (const [id, { targetId, window, ended }] of open) {
      if (id !== target && targetId !== target) continue;
      open.delete(id);
      bridge.forget(window);
      ended();
    }
  }

  function watchDownloads({ client }: Browser) {
    // Progress events carry no address, so it is remembered by `guid` from the beginning of a
    // download until it is completed or canceled.
    const urls = new Map<string, string>();
    const tell = (download: Download) => downloadHearers.forEach((hear) => hear(download));
    client.on('Browser.downloadWillBegin', ({ guid, url }) => void urls.set(guid, url));
    client.on('Browser.downloadProgress', ({ guid, state, filePath = '' }) => {
      const url = urls.get(guid) ?? '';
      tell({
        url,
        path: filePath,
        state: state === 'completed' ? 'done' : state === 'canceled' ? 'stopped' : 'running',
      });
      if (state !== 'inProgress') urls.delete(guid);
    });
  }

  async function openOne(options: WindowOptions): Promise<AppWindow> {
    // Taken and cleared before the first `await`, so two openings at the same time cannot both get
    // the first window.
    const first = ready;
    ready = undefined;
    // The person may have closed it while it was empty.
    const window = first && (await openAs(options, first).catch(() => undefined));
    return window ?? openAs(options);
  }

  async function openAs(options: WindowOptions, first?: typeof ready): Promise<AppWindow> {
    if (!browser) throw new Refusal('No window can open, because this computer has no display for it.');
    const { client } = browser;
    const address = new URL(options.path, origin);
    // An absolute address, or a path that starts with `//`, replaces the origin when it is
    // resolved, and is turned down here.
    if (address.origin !== origin) throw new Error(`${options.path} is no page of the app.`);
    const id = first?.id ?? randomUUID();
    const attached = first?.attached ?? expect(id);
    let found: Promise<NativeWindow | undefined> | undefined;
    // The search runs once, on first use, and later callers share its result, even when that is
    // `undefined`.
    const native = () => (found ??= display().then((server) => findNativeWindow(server, id)));
    const screen = options.overlay?.focusable === false ? await display() : undefined;
    const focus = screen && (await keepFocus(screen));
    try {
      void focus?.fromNext().catch(() => {}); // the display is gone
      if (!first) await openWindow(browser, `${firstAddress}${id}`);
      // `createPlacing` counts an overlay as hidden from the start, so the native window is hidden
      // here to agree with that.
      if (options.overlay) {
        const opening = await native();
        await opening?.setOverlay(options.overlay);
        await opening?.hide();
      }
      // Without this a browser that ends during the opening would be noticed only after the full
      // 15 seconds. It never resolves, so it cannot win the race with a value.
      const lost = browser.ended.then((): never => {
        throw new Error('The browser has ended.');
      });
      const { sessionId, targetId } = await within(
        Promise.race([attached, lost]),
        opensWithinMs,
        'The window did not open',
      );
      // The first window was provided for in `start`; a later one may come after a time without
      // windows.
      if (!first) await equip(browser);
      const opened = createAppWindow({
        id,
        client,
        session: client.session(sessionId),
        targetId,
        options,
        origin,
        address: address.href,
        bridgeScript: bridgeScript(options.bridge ?? 'desktop', {
          socket: bridge.socketOf(id),
          fields: shell.pageFields ?? {},
          origin,
        }),
        dark,
        zoom,
        native,
        menuKeys: menus.keys,
        onMenuKey: menus.pickByKey,
        log,
      });
      // Added before `begun` is awaited, so that a target destroyed meanwhile is found by
      // `forget`.
      open.set(id, opened);
      await opened.begun;
      if (options.overlay) {
        await opened.window.loaded();
        await opened.window.setOverlay(options.overlay);
      }
      return opened.window;
    } catch (failure) {
      forget(id);
      throw failure;
    } finally {
      // After a timeout the entry would otherwise remain, and a later window could be handed to an
      // opening that has already failed.
      awaited.delete(id);
    }
  }

  let guest: string | undefined;
  async function openGuest(options: GuestOptions): Promise<void> {
    if (!browser) throw new Refusal('No window can open, because this computer has no display for it.');
    const { client } = browser;
    if (guest) {
      // Listening starts before the close is requested, so the event cannot slip by in between. If
      // the request fails, the old guest counts as gone and nothing is waited for.
      const gone = new Promise<void>((done) => {
        const stop = client.on('Target.targetDestroyed', ({ targetId }) => targetId === guest && (stop(), done()));
      });
      const isOpen = await client.send('Target.closeTarget', { targetId: guest }).catch(() => undefined);
      if (isOpen) await within(gone, opensWithinMs, 'The earlier window did not close');
    }
    const attached = new Promise<Attached>((done) => awaited.set(options.address, done));
    try {
      await openGuestTarget(browser, options.address);
      const opened = await within(attached, opensWithinMs, 'The window did not open');
      // Remembered before `startGuest`, so that a guest whose start fails is still closed by the
      // next call.
      guest = opened.targetId;
      await startGuest(client, opened, options);
    } finally {
      awaited.delete(options.address);
    }
  }

  const all = () => [...open.values()].map(({ window }) => window);
  const windows: Windows = {
    open: openOne,
    openGuest,
    all,
    focused: () => all().find((window) => window.focused),
    // The choice is kept even while no browser runs; `equip` sends the whole set at the next
    // start.
    async permit(right, allowed) {
      if (allowed) rights.add(right);
      else rights.delete(right);
      if (browser) await permitOnly(browser, origin, rights);
    },
    async graphics() {
      const info = await browser?.client.send('SystemInfo.getInfo');
      return (info?.gpu.featureStatus ?? {}) as Record<string, string>;
    },
    async processes() {
      const listed = await browser?.client.send('SystemInfo.getProcessInfo');
      return (listed?.processInfo ?? []).map(({ id, type, cpuTime }) => ({ pid: id, type, cpuSeconds: cpuTime }));
    },
    onDownload(hear) {
      downloadHearers.add(hear);
      return () => void downloadHearers.delete(hear);
    },
  };
  return {
    windows,
    start,
    // A getter, because the variable changes when the browser starts or ends.
    get browser() {
      return browser;
    },
  };
}
