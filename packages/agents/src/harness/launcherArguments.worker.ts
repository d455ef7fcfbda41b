import { pathToFileURL } from 'node:url';
import { parentPort, workerData } from 'node:worker_threads';

interface Launcher {
  readRun(env: NodeJS.ProcessEnv): unknown;
  launchArguments(run: unknown): unknown;
}

// A launcher starts its agent as soon as it is loaded, unless it sees this.
Reflect.set(globalThis, Symbol.for('vantora.launcher.importedByApp'), true);
const launcher = (await import(pathToFileURL((workerData as { data: string }).data).href)) as Launcher;
parentPort!.postMessage(await launcher.launchArguments(await launcher.readRun(process.env)));
