import { expect, test } from 'vitest';
import { createWebsiteReader, lookOf, websiteAddress } from './captionWebsite.ts';

test.each([
  ['example.com/about', 'https://example.com/about'],
  ['HTTP://example.com', 'http://example.com/'],
  ['https://me:secret@example.com', undefined],
  ['file:///etc/passwd', undefined],
  [' ', undefined],
])('the website %s', (written, address) => {
  const read = () => websiteAddress(written).href;
  if (address) expect(read()).toBe(address);
  else expect(read).toThrow('Type a website address without sign-in details.');
});

const known = new Map([
  ['fraunces', 'Fraunces'],
  ['inter', 'Inter'],
]);
test.each([
  {
    why: 'the first font that a film can have, and the first color that is no grey',
    site: { fonts: ['"Own Sans"', 'fraunces'], colors: ['#222222', 'red', '#ffb000'] },
    look: { family: 'Fraunces', accent: '#ffb000', note: 'Using Fraunces, a font the app can embed' },
  },
  {
    why: 'greys alone, and no font that a film can have',
    site: { fonts: ['Own Sans'], colors: ['#f0f0f0', '#101010'] },
    look: { family: 'Inter', accent: '#f0f0f0', note: 'Using Inter, a font the app can embed' },
  },
  {
    why: 'a color too dark to be read',
    site: { fonts: ['Inter'], colors: ['#10207a'] },
    look: {
      family: 'Inter',
      accent: expect.stringMatching(/^#[89a-f].[89a-f].[a-f].$/),
      note: 'Color lightened to read over the dark caption backing',
    },
  },
])('$why', ({ site, look }) => {
  const fonts = site.fonts.map((family) => ({ family }));
  expect(lookOf({ ...site, fonts }, known)).toMatchObject(look);
});

test('one website at a time; what the tool could not read is told in a sentence', async () => {
  let fail = () => {};
  const failed = new Promise<string>((_, reject) => (fail = () => reject(new Error('no browser'))));
  failed.catch(() => {});
  const read = createWebsiteReader({ run: () => failed, families: () => Promise.resolve([]) });
  const first = read('example.com');
  await expect(read('example.org')).rejects.toThrow('A website is already being read.');
  fail();
  await expect(first).rejects.toThrow("couldn't be read");
  await expect(read('example.org')).rejects.toThrow("couldn't be read");
});
