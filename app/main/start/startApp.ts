import type { Shell, ShellOptions } from '@vantora/shell/types.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createCleanup } from '@vantora/system/lifecycle/cleanup.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { hearReports } from '@vantora/system/reports/record.ts';
import { join } from 'node:path';
import { createRegistry } from '../bridge/registry.ts';
import { createTabBridge } from '../bridge/tabBridge.ts';
import { createTabSessions } from '../bridge/tabSessions.ts';
import { createLogFile, describeFailure } from '../diagnostics/logFile.ts';
import { createQuit } from '../quit/quit.ts';
import { installBuiltPages } from '../server/builtPages.ts';
import { createLocalPreviews } from '../server/localPreviews.ts';
import { createReadKey } from '../server/readKey.ts';
import { createServedFiles } from '../server/servedFiles.ts';
import { createStudioServer } from '../server/studioServer.ts';
import { createMainWindow } from '../shell/mainWindow.ts';
import { createOpenExternal } from '../shell/openExternal.ts';
import { keepToAppOrigin } from '../shell/windowGuard.ts';
import type { Emit, Host, InstallStep, Launch } from './host.ts';
import type { AppPaths } from './paths.ts';

export interface AppParts {
  paths: AppPaths;
  env: NodeJS.ProcessEnv;
  createShell: (options: ShellOptions) => Shell;
  steps: InstallStep[];
  /** To whoever started the app in a terminal. */
  say: (sentence: string) => void;
  exit: () => void;
}

/** Puts the app together and opens it. The steps only bind; everything starts after them, the window first. */
export async function startApp({ paths, env, createShell, steps, say, exit }: AppParts) {
  const log = createLogFile(join(paths.data, 'logs', 'app.log'));
  const stopHearing = hearReports((record) => {
    if (record.kind === 'error') log(`[${record.place}] ${describeFailure(record.error)}`);
  });
  const shell = createShell({ appName: 'Vantora', dataFolder: paths.data, log });
  const cleanup = createCleanup((failure) => noteError(failure, 'cleanup'));
  const quit = createQuit({
    log,
    exit,
    ask: async ({ question, keep }) => {
      const window = mainWindow.current;
      const answer = await shell.dialogs.message({
        kind: 'question',
        message: question,
        buttons: [keep, 'Quit'],
        cancel: 0,
        ...(window && { window }),
      });
      return answer.button === 1;
    },
  });

  const registry = createRegistry();
  const tabs = createTabSessions();
  const tabBridge = createTabBridge({ registry, tabs });
  const server = createStudioServer({
    portFile: join(paths.data, 'port'),
    windowOrigin: shell.bridge.origin,
    readKey: createReadKey(),
    tabs,
    admitsWindow: (request) => shell.bridge.admits(request),
    keep: writeWhole,
  });
  tabBridge.install(server);
  server.slot('pages', (routes) => installBuiltPages(routes, { folder: paths.pages, port: () => server.port }));

  const files = createServedFiles();
  const previews = createLocalPreviews({ files, appOrigin: shell.bridge.origin, port: () => server.port });
  server.addPageHost(previews.serve);

  const openExternal = createOpenExternal({
    open: (address) => shell.desktop.openOutside(address),
    usesDevServices: () => false,
    env,
  });
  const mainWindow = createMainWindow({
    shell,
    dataFolder: paths.data,
    quit,
    log,
    guard: () =>
      keepToAppOrigin({
        origin: shell.bridge.origin,
        openOutside: (address) =>
          void openExternal(address).catch((failure: unknown) => noteError(failure, 'openExternal')),
      }),
  });

  const emit: Emit = (channel, payload, to) => {
    shell.bridge.emit(channel, payload, to);
    if (!to) tabBridge.emit(channel, payload);
  };
  const launchHearers: ((launch: Launch) => void)[] = [];
  const host: Host = {
    paths,
    handlers: {
      add: (table) => shell.bridge.serve(registry.add(table)),
      onCall: registry.onCall,
      waitBefore: registry.waitBefore,
    },
    server,
    files,
    previews,
    openExternal,
    emit,
    shell,
    mainWindow,
    tabs,
    quit,
    cleanup,
    onLaunch: (hear) => void launchHearers.push(hear),
    log,
  };

  quit.step('work', 'cleanup', () => cleanup.close());
  quit.step('shell', 'tab bridge', () => tabBridge.close());
  quit.step('shell', 'server', () => server.stop());
  quit.step('shell', 'shell', () => shell.quit());
  quit.step('shell', 'reports', stopHearing);

  for (const { name, install } of steps) {
    const began = performance.now();
    await install(host);
    log(`[start] ${name} in ${Math.round(performance.now() - began)} ms`);
  }

  shell.bridge.serve(registry.addMissing());

  shell.bridge.attach(await server.start());
  const started = await shell.start();
  shell.onBrowserLost(() => {
    log('[shell] the browser of the windows ended');
    if (!quit.begun) void quit.now();
  });

  const tabLink = () => `${server.baseUrl}?code=${tabs.mintLinkCode()}`;
  if (started.windows) await mainWindow.show();
  else
    say(
      `${started.reason}\nVantora runs without windows. Open it in a browser on this computer, within two minutes:\n${tabLink()}`,
    );

  return {
    host,
    quit,
    /** A later start of the app found this one running. Answers what its terminal shall say. */
    async launched(launch: Launch): Promise<string> {
      for (const hear of launchHearers) hear(launch);
      if (quit.begun) return 'Vantora is closing. Start it again in a moment.';
      if (!started.windows)
        return `Vantora is running. Open it in a browser on this computer, within two minutes:\n${tabLink()}`;
      await mainWindow.show();
      return 'Vantora is already open; its window is in front now.';
    },
    launch: (launch: Launch) => launchHearers.forEach((hear) => hear(launch)),
  };
}

export type App = Awaited<ReturnType<typeof startApp>>;
