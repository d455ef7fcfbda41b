/*
 * Tests the paste gate: the clipboard is read for the page only after a paste key, and what it
 * held is given once, against a token and for one folder. The first test covers copied files and
 * all that voids a press, the second a copied picture, which becomes a real file for a while.
 */
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectPaste } from './projectPaste.ts';

/**
 * Both modifiers are set, so the press counts as paste whichever of them the system uses.
 */
const paste = { type: 'rawKeyDown', key: 'v', control: true, meta: true } as const;
/**
 * Stands in for the system clipboard: a format that was not set gives `undefined`, the others
 * their text as bytes.
 */
const clipboard = (formats: Record<string, string>) => async (format: string) =>
  formats[format] === undefined ? undefined : new TextEncoder().encode(formats[format]);

// A press counts for a second, which on a busy computer may be over too soon.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

test('files are handed out once, and only after the paste key', async () => {
  // Holds a comment line, an encoded space and one file twice. The result below has two paths,
  // with `%20` decoded and the repeat dropped.
  const list = '# copied\r\nfile:///a%20b.mov\r\nfile:///c.png\r\nfile:///a%20b.mov\r\n';
  const project = createProjectPaste(
    clipboard({ 'text/uri-list': list, 'image/png': 'a picture of them' }),
    async () => 'film',
  );
  expect(await project.prepare()).toBeNull();
  project.hear(paste);
  // Another key after the paste key voids the press.
  project.hear({ type: 'rawKeyDown', key: 'a' });
  expect(await project.prepare()).toBeNull();
  // A paste into a text field belongs to the field, so nothing is prepared.
  project.hear({ ...paste, inText: true });
  expect(await project.prepare()).toBeNull();
  project.hear(paste);
  const token = (await project.prepare())!;
  // A wrong token or a wrong folder gives nothing and does not use up the right one, as the third
  // call shows. The picture on the clipboard is ignored when there are files.
  expect(project.take('another', 'film')).toBeUndefined();
  expect(project.take(token, 'another film')).toBeUndefined();
  expect(project.take(token, 'film')).toEqual({ paths: ['/a b.mov', '/c.png'] });
  expect(project.take(token, 'film')).toBeUndefined();
  project.hear(paste);
  // What the window does on blur: the press is forgotten before it is used.
  project.end();
  expect(await project.prepare()).toBeNull();
});

test('a copied picture is a file until it is taken or the person does something else', async () => {
  const project = createProjectPaste(clipboard({ 'image/png': 'pixels' }), async () => 'film');
  project.hear(paste);
  const { paths, folder } = project.take((await project.prepare())!, 'film')!;
  expect([paths.map((path) => basename(path)), existsSync(paths[0]!)]).toEqual([['Pasted image.png'], true]);
  // `forget` gets back what `take` gave. For a picture that includes the folder made for it, which
  // then goes.
  project.forget({ paths, ...(folder !== undefined && { folder }) });
  // The removal goes on after `forget` has returned, so the test asks until the folder is gone.
  await expect.poll(() => existsSync(folder!)).toBe(false);
});
