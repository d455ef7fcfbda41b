import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createProjectWrites } from '../files/projectWrites.ts';
import { openFileHistory } from './fileHistory.ts';
import { PERSON } from './steps.ts';

/** So many more files fit on the disk; names alone always do. */
const disk = vi.hoisted(() => ({ room: Infinity }));
vi.mock('node:fs/promises', async (importReal) => {
  const real = await importReal<typeof import('node:fs/promises')>();
  const limited =
    (write: (...given: never[]) => unknown) =>
    (...given: never[]) =>
      disk.room-- > 0 ? write(...given) : Promise.reject(Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' }));
  return {
    ...real,
    writeFile: limited(real.writeFile),
    appendFile: limited(real.appendFile),
    copyFile: limited(real.copyFile),
  };
});

const pages = ['a.html', 'b.html'];

test.each(Array.from({ length: 12 }, (_, room) => room))(
  'where %i more files fit on the disk, an edit and its undo are done whole or refused whole',
  async (room) => {
    const base = mkdtempSync(join(tmpdir(), 'full-'));
    onTestFinished(() => rmSync(base, { recursive: true }));
    const project = join(base, 'film');
    mkdirSync(project);
    disk.room = Infinity;
    for (const page of pages) writeFileSync(join(project, page), 'old');
    const read = () => pages.map((page) => readFileSync(join(project, page), 'utf8')).join();
    const history = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
    const writes = createProjectWrites({ historyOf: async () => history });
    const edit = () =>
      writes.write(
        project,
        { label: 'Edit' },
        pages.map((path) => ({ path, before: 'old', after: 'new' })),
      );
    const isDone = (doing: Promise<unknown>) =>
      doing.then(
        () => true,
        () => false,
      );

    disk.room = room;
    const isEdited = await isDone(edit());
    expect(read()).toBe(isEdited ? 'new,new' : 'old,old');
    disk.room = Infinity;
    if (read() === 'old,old') await edit();
    disk.room = room;
    const isUndone = await isDone(history.step('undo', PERSON));
    expect(read()).toBe(isUndone ? 'old,old' : 'new,new');
    disk.room = Infinity;
    await history.close();
    const again = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
    if (read() === 'new,new') await again.step('undo', PERSON);
    expect(read()).toBe('old,old');
    await again.close();
  },
);
