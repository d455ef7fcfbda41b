/*
 * Runs a replacement and its reversal against a page held in a string, with `edit` applying the
 * changes directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Edit } from './edit.ts';
import { createMediaReplace } from './mediaReplace.ts';

afterEach(() => vi.unstubAllGlobals());

test('another picture leaves nothing of what was done to the one before; taken back, all of it is there again', async () => {
  const cleaned =
    '<img id="p" src="a-cleaned.png" data-media-source="desktop.inpaint" data-derived-src="a.png" ' +
    'data-derived-edit="removed: hen, left" data-label="a.png (hen removed)">';
  let page = cleaned;
  // Every file counts as ready, so a plain path goes straight to the write.
  vi.stubGlobal('desktop', { media: { check: async () => 'ready' } });
  const replace = createMediaReplace({
    projectId: 'p',
    projectPath: '/films/p',
    read: async () => page,
    edit: async ({ files }: Edit) => {
      for (const change of files!.values()) page = change(page) as string;
      return { status: 'saved' } as never;
    },
    blockReason: () => null,
    tell: (sentence) => expect.fail(sentence),
  });
  const picture = { id: 'p', label: 'The picture' } as never;
  const done = await replace.apply(picture, 'b.png');
  expect(page).toBe('<img id="p" src="b.png" data-label="a.png">');
  // The last argument is the address that the element must still show, or the write is refused.
  await replace.apply(picture, { kind: 'before', ...done!.was }, 'b.png');
  // Attributes are compared as a set, because those put back may stand in another order.
  const written = (html: string) => new Set(html.match(/[\w-]+="[^"]*"/g));
  expect(written(page)).toEqual(written(cleaned));
});
