import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { openFileHistory, type FileHistory } from './fileHistory.ts';
import { historyStart, PERSON } from './steps.ts';

// Rights do not keep out an administrator who runs the tests, so they are enforced here as well.
const closed = vi.hoisted(() => new Set<string>());
vi.mock('node:fs/promises', async (importReal) => {
  const real = await importReal<typeof import('node:fs/promises')>();
  const guarded =
    (use: (...given: never[]) => unknown, { reads = true } = {}) =>
    (...given: never[]) =>
      [...closed].some((path) => String(given[0]).startsWith(`${path}/`) || (reads && given[0] === path))
        ? Promise.reject(Object.assign(new Error('EACCES'), { code: 'EACCES' }))
        : use(...given);
  return {
    ...real,
    readdir: guarded(real.readdir),
    readFile: guarded(real.readFile),
    open: guarded(real.open),
    lstat: guarded(real.lstat, { reads: false }),
  };
});

let base: string;
let history: FileHistory;
let failures: unknown[];

const at = (path: string) => join(base, 'film', path);
const read = (path: string) => readFileSync(at(path), 'utf8');
function put(path: string, content: string) {
  mkdirSync(dirname(at(path)), { recursive: true });
  writeFileSync(at(path), content);
}
function bar(path: string) {
  chmodSync(at(path), 0);
  closed.add(at(path));
}
function free() {
  for (const path of closed) chmodSync(path, statSync(path).isFile() ? 0o600 : 0o700);
  closed.clear();
}
async function open() {
  const onError = (failure: unknown) => failures.push(failure);
  history = await openFileHistory({ project: at(''), root: join(base, 'histories'), ownerWaitMs: 0, onError });
}
const save = (path: string, content: string) =>
  history.record(PERSON, { label: 'Save' }, [path], async () => ({ result: put(path, content) }));

beforeEach(() => {
  base = mkdtempSync(join(tmpdir(), 'barred-'));
  failures = [];
  put('index.html', 'one');
  put('notes/a.txt', 'mine');
});
afterEach(async () => {
  free();
  await history.close();
  rmSync(base, { recursive: true });
  expect(failures).toEqual([]);
});

describe.each(['notes/a.txt', 'notes'])('while %s may not be read', (barred) => {
  test('the other files have their steps; once it may, it is no new file that going back would remove', async () => {
    bar(barred);
    await open();
    await save('index.html', 'two');
    await history.step('undo', PERSON);
    expect(read('index.html')).toBe('one');
    await history.close();
    free();
    await open();
    await history.close();
    await open();
    expect(history.list().map(({ label }) => label)).toEqual(['Save', 'Undo: Save']);
    await save('notes/a.txt', 'changed');
    await history.restore(historyStart, PERSON, 'Back');
    expect(read('notes/a.txt')).toBe('mine');
  });

  test('it is not taken for deleted, and undo does not write over what nobody has seen', async () => {
    await open();
    await save('notes/a.txt', 'saved');
    await save('index.html', 'two');
    put('notes/a.txt', 'never seen');
    bar(barred);
    await history.noteChanged(['notes/a.txt']);
    await history.close();
    await open();
    expect(history.list()).toHaveLength(2);
    await history.step('undo', PERSON);
    expect(read('index.html')).toBe('one');
    await expect(history.step('undo', PERSON)).rejects.toThrow('Vantora may not read notes/a.txt');
    free();
    expect(read('notes/a.txt')).toBe('never seen');
    await history.step('undo', PERSON);
    expect(read('notes/a.txt')).toBe('saved');
  });
});
