/*
 * Builds the objects that the app's concerns share and wires them into one host: the handler
 * registry, the local server, the main window, links to the browser and the steps of quitting.
 * Calls from pages go through the registry, which the shell's bridge and the tab bridge both
 * serve, and events go back out through emit. Several parts need each other before they exist, so
 * they are handed functions that look the value up when called. The caller gets the host, a way to
 * serve the remaining channels, and one to find the page for a launch.
 */
import { createWebHostProbe, productHosts } from '@vantora/account/webHostProbe.ts';
import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createCleanup } from '@vantora/system/lifecycle/cleanup.ts';
import { whenUnreachable } from '@vantora/system/http/request.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { createLinks } from '../bridge/links.ts';
import { createRegistry } from '../bridge/registry.ts';
import { createTabBridge } from '../bridge/tabBridge.ts';
import { createTabSessions, type KeptSession } from '../server/tabSessions.ts';
import { createQuit, type QuitHolder } from '../quit/quit.ts';
import { startQuitTrace } from '../quit/quitTrace.ts';
import { installBuiltPages } from '../server/builtPages.ts';
import { libraryHosts } from '../server/libraryHosts.ts';
import { fromVite } from '../server/devPages.ts';
import { createLocalPreviews } from '../server/localPreviews.ts';
import { createReadKey } from '../server/readKey.ts';
import { createServedFiles } from '../server/servedFiles.ts';
import { createStudioServer } from '../server/studioServer.ts';
import { createFailureDialog } from '../shell/failureDialog.ts';
import { saveLastEdits } from '../shell/lastEdits.ts';
import { createMainWindow } from '../shell/mainWindow.ts';
import { createOpenExternal } from '../shell/openExternal.ts';
import { keepToAppOrigin } from '../shell/windowGuard.ts';
import { createJoints } from '../joints.ts';
import type { Emit, Host } from '../host.ts';
import type { Arrivals } from './arrivals.ts';
import type { Launch } from '../launchArguments.ts';
import type { AppPaths } from '../paths.ts';

export interface HostParts {
  paths: AppPaths;
  env: NodeJS.ProcessEnv;
  shell: Shell;
  log: (line: string) => void;
  exit: () => void;
  /** To the terminal in which the app was started. */
  say: (sentence: string) => void;
  /** What `keepTabs` was given in the launch before. */
  tabsBefore: KeptSession[];
  keepTabs: (sessions: KeptSession[]) => void;
  /**
   * Handed on as bare functions, so they must work without their object.
   */
  arrivals: Pick<Arrivals, 'forCall' | 'forPath'>;
}

/** Where the desktop shows no dialogs: an app that cannot ask could not be closed while it works. */
async function askInPage({ menus }: Shell, window: AppWindow, question: string, keep: string): Promise<boolean> {
  let agreed = false;
  const quit = { label: 'Quit', pick: () => void (agreed = true) };
  const { width, height } = window.placed;
  const items = [{ kind: 'header' as const, label: question }, { label: keep }, quit];
  // In a window of 1000 by 600 the menu opens at 360, 200.
  await menus.popUp(window, items, { x: Math.round(width / 2 - 140), y: Math.round(height / 3) });
  return agreed;
}

/** Everything that the concerns share, made and bound to each other; nothing of it has started yet. */
export function createHost({ paths, env, shell, log, exit, say, tabsBefore, keepTabs, arrivals }: HostParts) {
  // True means quit. This reads mainWindow, which is declared further down, so it must not run
  // before createHost has got that far.
  const askHolder = async ({ question, keep }: QuitHolder) => {
    const window = mainWindow.current;
    if (window && !shell.can('dialogs')) return askInPage(shell, window, question, keep);
    // The order carries meaning: 0 keeps the app open and is also the answer on cancel, 1 quits.
    const buttons = [keep, 'Quit'];
    const options = { kind: 'question' as const, message: question, buttons, cancel: 0, ...(window && { window }) };
    return (await inDialog(() => shell.dialogs.message(options))).button === 1;
  };
  // Hides the visible windows and gives back a function that shows them again, or undefined if
  // nothing was hidden.
  const hideWindows = async () => {
    // Noted before hiding, since a hidden window no longer has the focus that is to be restored.
    const front = shell.windows.focused();
    const windows = shell.windows.all().filter(({ visible }) => visible);
    if (!windows.length || !shell.can('hideWindows')) return undefined;
    await Promise.all(windows.map((window) => window.hide()));
    return async () => {
      // A window may have closed in the meantime. Only the one that was in front gets the focus
      // back.
      for (const window of windows) if (!window.closed) await window.show({ focus: window === front });
    };
  };
  const quit = createQuit({ log, exit, ask: askHolder, vanish: hideWindows });
  const cleanup = createCleanup((failure) => noteError(failure, 'cleanup'));

  const joints = createJoints();
  const registry = createRegistry({ arrive: arrivals.forCall });
  const tabs = createTabSessions({ before: tabsBefore, keep: keepTabs });
  const tabBridge = createTabBridge({ registry, tabs });
  const server = createStudioServer({
    portFile: join(paths.data, 'port'),
    windowOrigin: shell.bridge.origin,
    readKey: createReadKey(),
    tabs,
    admitsWindow: (request) => shell.bridge.admits(request),
    keep: writeWhole,
    arrive: arrivals.forPath,
    // Undefined as long as nobody answers for projects, or when the id is unknown.
    folderOf: async (id) => (await joints.ask('projects')?.byId(id))?.dir,
  });
  // Looked up at each call, because the server has not started when this is handed out.
  const port = () => server.port;
  const files = createServedFiles();
  const previews = createLocalPreviews({ files, appOrigin: shell.bridge.origin, port });
  tabBridge.install(server);
  server.addPageHost(previews.serve);
  // A packaged app ignores the variable and serves its built pages.
  const devServer = paths.packaged ? undefined : env.VANTORA_DESKTOP_VITE_URL;
  server.slot('pages', (routes) => {
    if (devServer) routes.get('*', ({ req }) => fromVite(devServer, req.raw));
    else {
      const hosts = { libraryHosts: libraryHosts(paths.packaged, env), mediaBase: CHANNEL.mediaStore };
      installBuiltPages(routes, { folder: paths.pages, port, ...hosts });
    }
  });

  // A banner of the maker's lies in a frame without a session. Its one script is all that it gets.
  server.admit(
    ({ method, url }) => method === 'GET' && /^\/assets\/bannerFrame[\w.-]*\.js$/.test(new URL(url).pathname),
  );

  const service = env.VANTORA_NAME_SERVICE ?? 'https://cloudflare-dns.com/dns-query';
  const ownHosts = productHosts.map((address) => new URL(address).hostname);
  // Runs when a request could not reach its host. Undefined leaves hosts other than the product's
  // own without a second try.
  whenUnreachable(async (address, init, code) => {
    if (!ownHosts.includes(address.hostname)) return undefined;
    // Loaded only when needed, so an ordinary start does not pay for it.
    const { dohRetry } = await import('@vantora/system/http/dohRetry.ts');
    return dohRetry(address, init, { ...(code && { code }) }, { service, ownHosts });
  });
  const { probe } = createWebHostProbe();
  const openOutside = (address: string) => {
    // Not waited for, so the browser opens without delay.
    void probe(address);
    return shell.desktop.openOutside(address);
  };
  const openExternal = createOpenExternal({ open: openOutside, env });
  // For callers that cannot wait or catch, such as the guard: a refused address is noted instead
  // of becoming an unhandled rejection.
  const openLink = (address: string) =>
    void openExternal(address).catch((failure: unknown) => noteError(failure, 'openExternal'));
  const communityLinks = Object.values(CHANNEL.community ?? {});
  // Makes a new guard at each call, so a press or a frame's host is not shared between guards.
  const guard = () => keepToAppOrigin({ origin: shell.bridge.origin, openOutside: openLink, communityLinks });
  const mainWindow = createMainWindow({
    shell,
    dataFolder: paths.data,
    quit,
    log,
    guard,
    // Names the window, so the tabs in a browser do not follow along.
    navigate: (window, path) => emit('ui:navigate', path, window),
  });

  // A page begins or ceases to follow a project's files when it comes to show it or leaves it.
  registry.onCall(({ channel }) => {
    // Start and stop need not be told apart: look reads the page's address and changes something
    // only if the project differs.
    if (channel === 'watcher:start' || channel === 'watcher:stop') void mainWindow.shown.look();
  });

  const { VANTORA_QUIT_TRACE: traceFile } = env;
  if (traceFile) {
    const parts = { file: traceFile, quit, windows: () => shell.windows.all() };
    quit.step('windows', 'trace', () => startQuitTrace(parts));
  }
  quit.step('windows', 'main window', async () => {
    const window = mainWindow.current;
    if (!window) return;
    // Must come before the close, while the page is still there to hand over its edits.
    await saveLastEdits(window);
    // The browser answers before the page has ended, and the time for its last changes counts from then.
    await Promise.all([new Promise((gone) => window.on('closed', gone)), window.close({ ask: false })]);
  });
  quit.step('work', 'last changes', () => server.lastChanges());
  quit.step('work', 'cleanup', () => cleanup.close());
  quit.step('shell', 'browsers', () => shell.quit());
  // The bridge to the tabs closes first; the returned promise lets the step last until the server
  // has stopped.
  quit.step('shell', 'server', () => {
    tabBridge.close();
    return server.stop();
  });

  // Without a target the event goes to the shell's pages and to the browser tabs; with one, the
  // tabs are left out.
  const emit: Emit = (channel, payload, to) => {
    shell.bridge.emit(channel, payload, to);
    if (!to) tabBridge.emit(channel, payload);
  };
  const host: Host = {
    paths,
    joints,
    handlers: {
      // One table serves both ways in: the registry takes it, and what it returns is served on the
      // shell's bridge.
      add: (table) => shell.bridge.serve(registry.add(table)),
      onCall: registry.onCall,
    },
    server,
    files,
    previews,
    openExternal,
    emit,
    shell,
    mainWindow,
    tellFailure: createFailureDialog({
      dialogs: shell.dialogs,
      canShow: () => shell.can('dialogs'),
      say,
      // Functions again, since the window and the state of quitting change after this point.
      window: () => mainWindow.current,
      quitting: () => quit.begun,
      log,
    }),
    links: createLinks(() => server.baseUrl, tabs),
    quit,
    cleanup,
    log,
  };
  return {
    host,
    /** Before the pages open: what nobody serves yet is served by whoever comes later, or refused in a sentence. */
    serveRest: () => shell.bridge.serve(registry.addMissing()),
    /** The page that shows what the launch was given. */
    async openLaunch(launch: Launch): Promise<string | undefined> {
      // Asks the listeners in turn. The first path wins and the rest are not asked, so their order
      // matters.
      for (const open of joints.listeners('launch')) {
        const path = await open(launch);
        if (path) return path;
      }
      return undefined;
    },
  };
}
