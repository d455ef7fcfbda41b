/*
 * Checks when a renderer that was started ahead of time may be taken over, and what it is told. A
 * small Node script plays the tool: it collects its input until that is closed, then prints it, so
 * a test can compare the line from `prepare` with the one from `take`. `openRenderer` returns the
 * `files` object that its callbacks read anew at each call, so a test can alter the fingerprint or
 * the folder after preparing.
 */
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { createReadyRenderer } from './readyRenderer.ts';

/** Says what it was told, once it has its order. */
const listener = `let told = ''; process.stdin.on('data', (text) => (told += text)).on('end', () => console.log(told));`;
const [project, order] = ['/films/ferry', ['render', '/films/ferry']];

function openRenderer() {
  const files = { fingerprint: 'a', folder: '/data' };
  const renderer = createReadyRenderer({
    tool: () => ({
      program: process.execPath,
      args: ['-e', listener],
      env: { ...process.env, VANTORA_DESKTOP_DATA: files.folder },
    }),
    signatureOf: () => Promise.resolve(files.fingerprint),
  });
  onTestFinished(renderer.end);
  return { files, renderer };
}

test.each([
  { why: 'an unchanged film is the one that was loaded', happens: () => {}, isLoaded: true },
  {
    why: 'a film with another file is loaded anew',
    happens: ({ files }) => (files.fingerprint = 'b'),
    isLoaded: false,
  },
  {
    why: 'so is one that changed, and changed back',
    // The fingerprint stays "a", but the count of changes goes from 0 to 1, so "a 0" no longer
    // equals "a 1".
    happens: ({ renderer }) => renderer.changed(project),
    isLoaded: false,
  },
] satisfies { why: string; happens: (open: ReturnType<typeof openRenderer>) => void; isLoaded: boolean }[])(
  '$why',
  async ({ happens, isLoaded }) => {
    const open = openRenderer();
    await open.renderer.prepare(project);
    happens(open);
    const child = open.renderer.take(order, project, open.files.fingerprint)!;
    const [said] = (await once(child.stdout, 'data')) as [Buffer];
    const [film, asked] = said
      .toString()
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line));
    // The leading "render" is gone: the process was already started with it.
    expect(asked.args).toEqual([project]);
    expect(film.state === asked.state).toBe(isLoaded);
    // The first `take` handed the process over, so a second finds none.
    expect(open.renderer.take(order, project, 'a')).toBeUndefined();
  },
);

test('one that was started with other settings renders nothing', async () => {
  const { files, renderer } = openRenderer();
  await renderer.prepare(project);
  files.folder = '/elsewhere';
  expect(renderer.take(order, project, 'a')).toBeUndefined();
});
