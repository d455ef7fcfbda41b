import type { MiddlewareHandler } from 'hono';
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { chmodSync, closeSync, mkdirSync, openSync, readdirSync, rmSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { getHeapStatistics } from 'node:v8';

/** Nothing in it names a project or a file. */
export interface OperationRecord {
  id: string;
  operation: string;
  stage: string;
  started_ms: number;
  stage_started_ms: number;
  input_bytes: number | null;
  rss_bytes: number;
  heap_used_bytes: number;
}

/** The requests that can keep the process busy, by method and what follows the project's id. */
const diagnosed: [operation: string, request: RegExp][] = [
  ['preview', /^GET preview(?:\/~[\w-]+)?(?:\/|\/index\.html)?$/],
  ['preview-scene', /^GET preview(?:\/~[\w-]+)?\/comp\/.*\.html?$/],
  ['lint', /^GET lint$/],
  ['animations', /^(?:GET|POST) gsap-/],
  ['mutation', /^POST file-mutations\//],
  ['move', /^PATCH files\//],
];
const mostRecords = 32;
const keptSnapshots = 5;

const current = new AsyncLocalStorage<{ record: OperationRecord; save: () => void }>();

const stageOf = (stage: string, inputBytes: number | null) => ({
  stage,
  stage_started_ms: Date.now(),
  input_bytes: inputBytes,
  rss_bytes: process.memoryUsage.rss(),
  heap_used_bytes: getHeapStatistics().used_heap_size,
});

/** Tells the snapshot what a request is about to do; outside of one it only does it. */
export function studioDiagnosticStage<Result>(stage: string, inputBytes: number | null, work: () => Result): Result {
  const operation = current.getStore();
  if (operation) {
    Object.assign(operation.record, stageOf(stage, inputBytes));
    operation.save();
  }
  return work();
}

export const currentOperation = (): OperationRecord | undefined => current.getStore()?.record;

function makeRoom(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  chmodSync(folder, 0o700);
  const files = readdirSync(folder).map((name) => ({ name, at: statSync(join(folder, name)).mtimeMs }));
  for (const { name } of files.toSorted((a, b) => b.at - a.at).slice(keptSnapshots - 1))
    rmSync(join(folder, name), { force: true });
}

/** Keeps on disk what the server is at. It writes without waiting for anything: the process may stall in the next moment. */
export function createStudioDiagnostics(dataFolder: string, warn: (line: string) => void) {
  const folder = join(dataFolder, 'studio-diagnostics');
  const file = join(folder, `${randomUUID()}.json`);
  const records = new Set<OperationRecord>();
  const runtime = { shell: null, node: process.versions.node };
  const snapshot = { format: 1, state: 'running', started_ms: Date.now(), runtime, overflow: 0 };
  let saving: 'not yet' | 'over' | { descriptor: number; length: number } = 'not yet';

  /** One write over the last, with blanks up to its length: a new file and a rename took most of a quick request's time. */
  function save(): void {
    if (saving === 'over') return;
    try {
      if (saving === 'not yet') {
        makeRoom(folder);
        saving = { descriptor: openSync(file, 'wx', 0o600), length: 0 };
      }
      const text = JSON.stringify({ ...snapshot, operations: [...records] }).padEnd(saving.length);
      saving.length = writeSync(saving.descriptor, text, 0);
    } catch {
      stop();
      warn('Studio diagnostic snapshot could not be saved');
    }
  }

  function stop(): void {
    if (typeof saving === 'object') closeSync(saving.descriptor);
    saving = 'over';
  }

  const middleware: MiddlewareHandler = async ({ req }, next) => {
    const asked = `${req.method} ${/^\/api\/projects\/[^/]+\/(.*)/.exec(req.path)?.[1]}`;
    const [operation] = diagnosed.find(([, pattern]) => pattern.test(asked)) ?? [];
    if (operation === undefined) return next();
    const isFull = records.size >= mostRecords;
    const record = { id: randomUUID(), operation, started_ms: Date.now(), ...stageOf('request', null) };
    if (isFull) snapshot.overflow++;
    else records.add(record);
    save();
    if (isFull) return next();
    return current.run({ record, save }, next).finally(() => {
      records.delete(record);
      save();
    });
  };

  return {
    middleware,
    close() {
      snapshot.state = 'closed';
      if (saving !== 'not yet') save();
      stop();
    },
  };
}
