/*
 * Starts the desktop app, or ends early where another copy or no copy should serve the launch. A
 * sign-in link may be handed back, and a packaged app may refuse to run from an archive. After
 * that the process claims to be the only copy, and only the first one goes on to change folder and
 * start the app. Signals and later launches are then passed to that running app.
 */
import { createShell } from '@vantora/shell/shell.ts';
import { startBroker } from '@vantora/system/process/broker.ts';
import { checkJobHolder, helperProgram } from '@vantora/system/process/helperPrograms.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
// Takes what is meant for this copy alone out of the environment, before any program inherits it.
import '@vantora/updates/openedByUpdate.ts';
import { installShell } from './surfaces/installShell.ts';
import { refuseArchiveLaunch } from './start/archiveLaunch.ts';
import { readLaunch } from './launchArguments.ts';
import { launchFolder, moveToOwnFolder } from './start/launchFolder.ts';
import { findPaths } from './paths.ts';
import { handBackFolder, handSignInBack } from '@vantora/account/signIn/handBack.ts';
import { becomeOnlyCopy } from './start/singleInstance.ts';
import { startApp, type App } from './start/startApp.ts';

const say = (sentence: string) => process.stdout.write(`${sentence}\n`);

async function main() {
  delete process.env.MALLOC_ARENA_MAX;
  const launch = { args: process.argv.slice(2), folder: launchFolder() };
  const paths = findPaths(process.env);
  const { link } = readLaunch(launch);
  if (link && (await handSignInBack(handBackFolder(process.env), link))) return say('Vantora is signing you in.');
  // A function, so that a shell is created here only if the archive check has something to show.
  const dialogs = () => createShell({ appName: 'Vantora', dataFolder: paths.data, log: say }).dialogs;
  if (paths.packaged && (await refuseArchiveLaunch(dialogs))) process.exit(0);
  let appStarted: (app: App) => void = () => undefined;
  const running = new Promise<App>((settle) => (appStarted = settle));

  // A later launch can arrive while this copy is still starting. It waits on running, which
  // settles when main hands over the app in its last step.
  const copy = await becomeOnlyCopy(paths.data, launch, async (later) => (await running).launched(later), say);
  if (!copy.first) return say(copy.said);

  moveToOwnFolder(paths.data, launch.folder, process.env);

  // One failed job must not take the others, and the person's open film, along.
  process.on('uncaughtException', (failure, origin) => noteError(failure, origin));
  // The claim to be the only copy is given up first, since nothing runs after process.exit.
  const exit = (code: number) => {
    copy.stop();
    process.exit(code);
  };
  const app = await startApp({
    paths,
    env: process.env,
    createShell,
    firstSteps: [{ name: 'shell', install: installShell }],
    // Imported when the steps are asked for, which keeps their modules out of the first load.
    steps: async () => (await import('./start/installSteps.ts')).installSteps,
    launch,
    say,
    exit,
  });
  startBroker();
  void checkJobHolder(helperProgram(paths.resources, 'job-run'));

  // A second signal does not wait.
  const { quit } = app.host;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => (quit.begun ? process.exit(1) : void app.endFromOutside()));
  return appStarted(app);
}

main().catch((failure: Error) => {
  say(`Vantora could not start. ${failure.message}`);
  process.exit(1);
});
