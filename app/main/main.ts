import { createShell } from '@vantora/shell/shell.ts';
import { installSteps } from './start/installSteps.ts';
import { findPaths } from './start/paths.ts';
import { becomeOnlyCopy } from './start/singleInstance.ts';
import { startApp, type App } from './start/startApp.ts';

const say = (sentence: string) => process.stdout.write(`${sentence}\n`);

const paths = findPaths(process.env);
const launch = { args: process.argv.slice(2), folder: process.cwd() };

let appStarted: (app: App) => void = () => undefined;
const app = new Promise<App>((settle) => (appStarted = settle));

const copy = await becomeOnlyCopy(paths.data, launch, async (later) => (await app).launched(later));
if (copy.first) {
  const started = await startApp({
    paths,
    env: process.env,
    createShell,
    steps: installSteps,
    say,
    exit: () => {
      copy.stop();
      process.exit(0);
    },
  });
  // The system or a terminal ends the app: nobody is there to answer questions. A second signal does not wait.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => (started.quit.begun ? process.exit(1) : void started.quit.now()));
  appStarted(started);
  started.launch(launch);
} else {
  say(copy.said);
}
