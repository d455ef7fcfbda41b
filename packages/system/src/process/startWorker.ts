import { Worker, type WorkerOptions } from 'node:worker_threads';

const fromSource =
  "const { workerData } = require('node:worker_threads');" +
  "import('tsx/esm/api').then((tsx) => { tsx.register(); return import(workerData.module); });";

/**
 * A thread that runs `NAME.worker.ts`, which lies beside the module that asks; `from` is that module's
 * `import.meta.url`. The built worker lies beside the built program; from source it is read as it is. `data` comes as
 * `workerData.data`.
 */
export function startWorker(name: string, from: string, options: WorkerOptions & { data?: unknown } = {}): Worker {
  const { data, ...rest } = { name, execArgv: [], ...options };
  if (!from.endsWith('.ts'))
    return new Worker(new URL(`./${name}.worker.mjs`, from), { ...rest, workerData: { data } });
  const module = new URL(`./${name}.worker.ts`, from).href;
  return new Worker(fromSource, { ...rest, eval: true, workerData: { module, data } });
}
