import type { MiddlewareHandler } from 'hono';
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { chmodSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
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
  const snapshots = files.filter(({ name }) => name.endsWith('.json')).toSorted((a, b) => b.at - a.at);
  const unfinished = files.filter(({ name }) => name.endsWith('.tmp'));
  for (const { name } of [...unfinished, ...snapshots.slice(keptSnapshots - 1)])
    rmSync(join(folder, name), { force: true });
}

/** Keeps on disk what the server is at. It writes without waiting for anything: the process may stall in the next moment. */
export function createStudioDiagnostics(dataFolder: string, warn: (line: string) => void) {
  const folder = join(dataFolder, 'studio-diagnostics');
  const file = join(folder, `${randomUUID()}.json`);
  const records = new Set<OperationRecord>();
  const runtime = { shell: null, node: process.versions.node };
  const snapshot = { format: 1, state: 'running', started_ms: Date.now(), runtime, overflow: 0 };
  let saving: 'not yet' | 'yes' | 'failed' = 'not yet';

  function save(): void {
    if (saving === 'failed') return;
    try {
      if (saving === 'not yet') makeRoom(folder);
      saving = 'yes';
      writeFileSync(`${file}.tmp`, JSON.stringify({ ...snapshot, operations: [...records] }), { mode: 0o600 });
      renameSync(`${file}.tmp`, file);
    } catch {
      if (saving === 'yes') rmSync(`${file}.tmp`, { force: true });
      saving = 'failed';
      warn('Studio diagnostic snapshot could not be saved');
    }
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
      if (saving === 'yes') save();
    },
  };
}
