import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { buildSupports } from '@vantora/studio-contracts/flags/buildSupports.ts';
import type { Shell, ShellOptions, Started } from '@vantora/shell/types.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { hearReports } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';
import { createLogFile, logFailure } from '@vantora/diagnostics/logFile.ts';
import { handOver } from '@vantora/projects/handedPaths.ts';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { parseKeptSessions } from '../server/tabSessions.ts';
import { createAppEnding } from '../quit/appEnding.ts';
import { createArrivals } from './arrivals.ts';
import { createHost } from './createHost.ts';
import type { Host, Install, InstallStep, LaterStep } from '../host.ts';
import { readLaunch, type Launch } from '../launchArguments.ts';
import { createLaunchMarks } from './launchMarks.ts';
import { offerTab } from './offerTab.ts';
import type { AppPaths } from '../paths.ts';

export interface AppParts {
  paths: AppPaths;
  env: NodeJS.ProcessEnv;
  createShell: (options: ShellOptions) => Shell;
  /** What the browser of the windows must know as it starts. */
  firstSteps: InstallStep[];
  /** All other concerns; the code of those that Home needs is read while that browser starts. */
  steps: () => Promise<(InstallStep | LaterStep)[]>;
  /** What this launch was asked to open. */
  launch: Launch;
  /** To whoever started the app in a terminal. */
  say: (sentence: string) => void;
  /** Called once, when everything has ended. */
  exit: (code: number) => void;
}

export interface App {
  host: Host;
  /** A later start of the app found this one running. Answers what its terminal shall say; nothing while it closes. */
  launched: (launch: Launch) => Promise<string | undefined>;
  /** The system or a terminal ends the app: nobody is there to answer questions. */
  endFromOutside: () => Promise<void>;
}

/** Whoever started the app with a folder waits so long for it; what takes longer is shown later, behind a splash. */
const opensSoonMs = { inTab: 3000, inWindow: 200 };

/** Without a page that asks for Home's list the other concerns come after this time. */
const longestHomeMs = 3000;

const lostWithinMs = 2000;

/** Puts the app together and opens it: while the browser starts the steps bind their parts, then the window opens. */
export async function startApp({
  paths,
  env,
  createShell,
  firstSteps,
  steps,
  launch,
  say,
  exit,
}: AppParts): Promise<App> {
  const logFile = join(paths.data, 'logs', 'app.log');
  const log = createLogFile(logFile);
  const stopHearing = hearReports((record) => {
    if (record.kind === 'error') logFailure(log, record.place, record.error);
  });
  const { mark, timeRead } = createLaunchMarks(log);
  mark('loaded');
  let failed = false;
  const shell = createShell({
    appName: 'Vantora',
    dataFolder: paths.data,
    log,
    pageFields: {
      omniRefSupported: buildSupports.referenceVideos,
      computerUseSupported: buildSupports.computerUse,
      review: { asksBeforeRemoving: true },
    },
    onFile: (path) => handOver([path]),
  });
  const end = () => {
    stopHearing();
    exit(failed ? 1 : 0);
  };
  const tabsFile = join(paths.data, 'tabs.json');
  const tabsBefore = parseKeptSessions(await readJsonOr(tabsFile, []).catch(() => []));
  const keepTabs = (sessions: unknown) =>
    void writeJson(tabsFile, sessions, { mode: 0o600 }).catch((failure: unknown) => noteError(failure, 'keepTabs'));
  const arrivals = createArrivals(install);
  const { host, serveRest, openLaunch } = createHost({
    paths,
    env,
    shell,
    log,
    exit: end,
    say,
    tabsBefore,
    keepTabs,
    arrivals,
  });
  const { server, mainWindow, quit, links, tellFailure } = host;

  const tabLink = (path?: string) => `within two minutes:
${links.toApp()}${path ? `&${path.slice(path.indexOf('?') + 1)}` : ''}`;

  /**
   * What a launch names is opened, also when that takes a while; a failure is told. Answers its page if that was soon, and
   * without windows what the terminal of that launch shall say of a failure.
   */
  async function openNamed(asked: Launch, windows: boolean): Promise<{ path?: string | undefined; refused?: string }> {
    let isLate = false;
    const isMore = Object.keys(readLaunch(asked)).length > 0; // than Home
    const opening = (isMore ? arrivals.rest().then(() => openLaunch(asked)) : openLaunch(asked)).then(
      (path) => ({ path }),
      (failure: unknown) => {
        const [title, sentence] = [
          'Vantora could not open it',
          failure instanceof Refusal ? failure.message : 'Try again, or open it from Home.',
        ];
        if (windows || isLate) void tellFailure(title, sentence, { error: failure, place: 'openLaunch' });
        else noteError(failure, 'openLaunch');
        return { refused: `${title}. ${sentence}` };
      },
    );
    void opening.then(async (opened) => {
      if (windows && isLate && 'path' in opened && opened.path) await mainWindow.show(opened.path);
    });
    const soon = await Promise.race([
      opening,
      setTimeout(opensSoonMs[windows ? 'inWindow' : 'inTab'], undefined, { ref: false }),
    ]);
    isLate = soon === undefined;
    return soon ?? {};
  }

  async function install(name: string, bind: Install) {
    if (quit.begun) return;
    const began = performance.now();
    await bind(host);
    log(`[start] ${name} in ${Math.round(performance.now() - began)} ms`);
  }

  /** A browser that has ended before its first window is started once more. */
  async function showFirst(path: string | undefined) {
    let stop = () => {};
    const lost = new Promise<true>((settle) => (stop = shell.onBrowserLost(() => settle(true))));
    try {
      await mainWindow.show(path);
    } catch (failure) {
      // Its end is heard of a moment later.
      const isLost = !shell.can('windows') || (await Promise.race([lost, setTimeout(lostWithinMs, false)]));
      if (!isLost || quit.begun) throw failure;
      log('[shell] the browser ended before its first window');
      if (!(await shell.start()).windows) throw failure;
      await mainWindow.show(path);
    } finally {
      stop();
    }
  }

  async function open(): Promise<{ windows: boolean }> {
    for (const step of firstSteps) await install(step.name, step.install);
    shell.bridge.attach(await server.listen());
    let starting = Promise.resolve<Started>({ windows: false, reason: '' });
    await new Promise<void>((begun) => {
      starting = shell.start(begun);
      void starting.then(() => begun());
    });
    for (const step of await timeRead(steps)) {
      if ('install' in step) await install(step.name, step.install);
      else arrivals.expect(step);
    }
    serveRest();
    await server.start();
    const started = await starting;
    mark('app_ready');
    const { path, refused } = await openNamed(launch, started.windows);
    if (started.windows) {
      await showFirst(path);
      mark('window');
    } else
      say(
        [
          ...(refused ? [refused] : []),
          started.reason,
          `Vantora runs without windows. Open it in a browser on this computer, ${tabLink(path)}`,
        ].join('\n'),
      );
    return started;
  }

  const homeListed = new Promise<void>((settle) =>
    host.handlers.onCall(({ channel }) => channel === 'projects:list' && settle()),
  );
  const ending = createAppEnding({ isQuitting: () => quit.begun, onOutsideStop: () => track('desktop_outside_stop') });
  let losses: number[] = [];
  /** A crash of the browser costs the window for a second, not the work behind it; many crashes end the app. */
  async function reopen() {
    if (ending.isEnding()) return;
    log('[shell] the browser of the windows ended');
    ending.asFailure('killed', () => noteError(new Error('The browser of the windows ended.'), 'browserLost'));
    losses = [...losses.filter((at) => Date.now() - at < 60_000), Date.now()];
    const started = losses.length < 3 && (await shell.start()).windows;
    await (started ? mainWindow.show() : quit.now());
  }

  try {
    const { windows } = await open();
    shell.onBrowserLost(() => void reopen().catch(() => quit.now()));
    mainWindow.tellOpened();
    // While they are read and bound, the page would wait for the files of its code.
    const homeIsThere = Promise.all([homeListed, mainWindow.opened]);
    void Promise.race([homeIsThere, setTimeout(longestHomeMs, undefined, { ref: false })])
      .then(arrivals.rest)
      .then(() => quit.begun || host.joints.tell('complete'));
    if (windows) void mainWindow.opened.then(() => mark('page'));
    return {
      host,
      endFromOutside() {
        ending.systemEnds();
        return quit.now();
      },
      async launched(later) {
        if (quit.begun) return undefined;
        const { path, refused } = await openNamed(later, windows);
        if (!windows) {
          const offer = () => `Open it in a browser on this computer, ${tabLink(path)}`;
          const isAgentAtWork = () => host.joints.ask('jobs')?.all().some(isActive) ?? false;
          return [...(refused ? [refused] : []), offerTab({ offer, isAgentAtWork, say })].join('\n');
        }
        // Nothing: it has begun to close meanwhile, and the later start takes its place.
        const window = await mainWindow.show(path);
        return window && 'Vantora is already open. Its window is in front now.';
      },
    };
  } catch (thrown) {
    const failure = diskRefusal(thrown);
    failed = true;
    const sentence = failure instanceof Refusal ? failure.message : `The cause stands at the end of ${logFile}`;
    // Without a dialog the failure itself goes to the terminal.
    if (shell.can('dialogs')) say(`Vantora could not start. ${sentence}`);
    await tellFailure('Vantora could not start', sentence, { error: failure, place: 'start' });
    await quit.now();
    throw failure;
  }
}
