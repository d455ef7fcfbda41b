/*
 * Runs the functions that reach into a project against real files in a temporary folder, where the
 * project `film` lies beside a file `secret` that nothing may read or change. The folder is made
 * once and shared, so what a test leaves behind is there for the ones after it. Several tests end
 * by listing the outer folder, which shows both what was wrongly made and what was wrongly
 * removed.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';

import {
  appendInside,
  insideProject,
  mkdirInside,
  readInside,
  removeInside,
  replaceUnder,
  writeInside,
} from './insideProject.ts';
import { appendJsonLines, writeJson } from './jsonFile.ts';

let outside: string;
let project: string;

beforeAll(() => {
  outside = mkdtempSync(join(tmpdir(), 'inside-'));
  project = join(outside, 'film');
  mkdirSync(join(project, 'scenes'), { recursive: true });
  writeFileSync(join(outside, 'secret'), 'secret');
  // This link points at the project's own parent, so `out/secret` holds no `..` and passes the
  // check of names; only resolving the path or looking at each folder finds it out.
  symlinkSync(outside, join(project, 'out'));
  symlinkSync(join(outside, 'secret'), join(project, 'linked.txt'));
});
afterAll(() => rmSync(outside, { recursive: true }));

test.each([
  '../secret',
  'scenes/../../secret',
  '/etc/hosts',
  'C:\\x',
  '..\\secret',
  'a\0b',
  '',
  '.',
  'out/secret',
  'out/new',
])('nothing is read, written, made or removed at %j', async (path) => {
  for (const act of [insideProject, readInside, mkdirInside, removeInside]) {
    // The refusals differ in wording, but each speaks of the project, while a plain ENOENT would
    // not match: `out/new` must not tell that nothing is there.
    await expect(act(project, path), act.name).rejects.toThrow(/project/);
  }
  await expect(writeInside(project, path, 'x')).rejects.toThrow(/project/);
  expect(readdirSync(outside).sort()).toEqual(['film', 'secret']);
  expect(readFileSync(join(outside, 'secret'), 'utf8')).toBe('secret');
});

test('a file that is a link is replaced itself; what it named stays', async () => {
  // Reading resolves the link and refuses its true path. Writing checks only the folders above the
  // last name, then puts a new file in the link's place.
  await expect(readInside(project, 'linked.txt')).rejects.toThrow('leads out');
  await writeInside(project, 'linked.txt', 'mine');
  expect([readFileSync(join(project, 'linked.txt'), 'utf8'), readFileSync(join(outside, 'secret'), 'utf8')]).toEqual([
    'mine',
    'secret',
  ]);
});

test('a replaced file keeps its rights, a failed writer leaves the old one and nothing else', async () => {
  const file = await writeInside(project, 'new/folder/run.sh', 'one');
  chmodSync(file, 0o750);
  // No mode is passed here, so 0o750 can only come from the file that is replaced.
  await writeInside(project, 'new/folder/run.sh', 'two');
  const fails = replaceUnder(project, 'new/folder/run.sh', async (temporary) => {
    writeFileSync(temporary, 'half');
    throw new Error('the encoder died');
  });
  await expect(fails).rejects.toThrow('the encoder died');
  await expect(writeInside(project, 'new/folder/run.sh', 'three', { exclusive: true })).rejects.toThrow('EEXIST');
  expect([readFileSync(file, 'utf8'), statSync(file).mode & 0o777, readdirSync(join(project, 'new/folder'))]).toEqual([
    'two',
    0o750,
    ['run.sh'],
  ]);
});

test('a folder that is swapped for a link again and again never gives away or takes a file outside', async () => {
  // It has the same name as the file outside, so a read that went astray would answer `secret`
  // instead of merely failing.
  writeFileSync(join(project, 'scenes/secret'), 'own');
  const scenes = join(project, 'scenes');
  const away = join(project, 'away');
  // The writer may make the folder anew in between.
  const put = (place: () => void) => {
    for (;;) {
      try {
        // Of a link this removes only the link. If the writer makes `scenes` again before `place`
        // runs, that step can fail, and the loop clears the way anew.
        rmSync(scenes, { recursive: true, force: true });
        return place();
      } catch {}
    }
  };
  let swapping = true;
  const swaps = (async () => {
    while (swapping) {
      renameSync(scenes, away);
      put(() => symlinkSync(outside, scenes));
      // Gives the reads and writes a turn while the link stands.
      await new Promise(setImmediate);
      put(() => renameSync(away, scenes));
      await new Promise((done) => setTimeout(done, Math.random() * 8));
    }
  })();
  const read = new Set<string>();
  for (let turn = 0; turn < 100; turn++) {
    await readInside(project, 'scenes/secret').then(
      (text) => read.add(text.toString()),
      () => {},
    );
    await writeInside(project, 'scenes/written', 'x').catch(() => {});
  }
  swapping = false;
  // A round ends with the real folder back in place, so the later tests find `scenes` as a folder.
  await swaps;
  expect([...read].filter((text) => text !== 'own')).toEqual([]);
  expect(readdirSync(outside).sort()).toEqual(['film', 'secret']);
});

test('a log that is a link gets no lines', async () => {
  symlinkSync(join(outside, 'secret'), join(project, 'runs.jsonl'));
  await expect(appendJsonLines(join(project, 'runs.jsonl'), [1])).rejects.toThrow('ELOOP');
});

test('a late record makes no file behind a dangling link, and no project anew that has gone', async () => {
  // Opening with O_CREAT through this link would make `planted`; O_NOFOLLOW fails with ELOOP
  // instead.
  symlinkSync(join(outside, 'planted'), join(project, 'log'));
  await expect(appendInside(project, 'log', 'x')).rejects.toMatchObject({ code: 'ELOOP' });
  const record = join(outside, 'moved/.vantora/runs/record.json');
  await expect(writeJson(record, {})).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(appendJsonLines(record, [{}])).rejects.toMatchObject({ code: 'ENOENT' });
  expect(readdirSync(outside).filter((name) => ['planted', 'moved'].includes(name))).toEqual([]);
  // In a project that exists, the missing `.vantora/runs` is still made.
  await writeJson(join(project, '.vantora/runs/record.json'), {});
});

test('a failure names the place in the project: by it the person is told what to do', async () => {
  // Longer than the 255 that file systems commonly allow for a name, so mkdir fails inside
  // `scenes`. On Linux its path starts with `/proc/self/fd/` and a number, which must be turned
  // back into `film/scenes`.
  const long = 'x'.repeat(300);
  await expect(mkdirInside(project, `scenes/${long}`)).rejects.toMatchObject({
    path: expect.stringMatching(/film[/\\]scenes[/\\]x+$/) as string,
    message: expect.not.stringContaining('/proc/') as string,
  });
});
