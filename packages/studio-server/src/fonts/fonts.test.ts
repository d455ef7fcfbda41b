/*
 * Covers how a font is chosen, fetched, kept and reported as lost, without any network. The
 * installing tests hand in a fetch of their own that counts requests or listings, so the numbers
 * show what was shared, cached or asked again. The Google catalogue, though, is read from the
 * app's own resources. Each test gets a new project folder, which also holds the font cache and is
 * removed with it.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectWrites } from '../files/projectWrites.ts';
import { fontLossOf, lastFontLoss, noteFontLoss } from './fontLoss.ts';
import { createGoogleCatalogue, pickGoogleFile } from './googleCatalogue.ts';
import { createMakerFonts } from './makerFonts.ts';
import { createProjectFonts } from './projectFonts.ts';

let project: string;
beforeEach(async () => void (project = await mkdtemp(join(tmpdir(), 'fonts-'))));
afterEach(() => rm(project, { recursive: true }));

// At 550, both 500 and 600 are 50 away, and the lower one wins. Style is settled before weight:
// with no upright file at all, 400 falls to 300i, 100 away, and not to 700i, 300 away.
test.each([
  { why: 'the lighter of two that are equally near', files: ['500', '600'], asked: [550, false], label: 'Medium' },
  { why: 'italic where there is nothing else', files: ['300i', '700i'], asked: [400, false], label: 'LightItalic' },
  { why: 'upright where there is no italic', files: ['400'], asked: [400, true], label: 'Regular' },
  { why: 'italic of usual weight', files: ['400i', '400'], asked: [400, true], label: 'Italic' },
] as const)('$why', ({ files, asked: [weight, italic], label }) => {
  expect(pickGoogleFile({ files: [...files] }, weight, italic).label).toBe(label);
});

test('a font comes into the project once, with its licence, and from nowhere but the service', async () => {
  const asked: string[] = [];
  let css = 'src: url(https://fonts.gstatic.com/s/young.ttf) format("truetype")';
  const fonts = createProjectFonts({
    catalogue: createGoogleCatalogue(fileURLToPath(new URL('../../../../app/resources/google-fonts', import.meta.url))),
    writes: createProjectWrites({ historyOf: async () => undefined }),
    cacheFolder: join(project, 'cache'),
    pausesMs: [0],
    fetch: async (address) => {
      const url = String(address);
      asked.push(url);
      // One request has to be repeated, so two for the style sheet and one for the font make the
      // three expected below.
      if (asked.length === 1) return new Response('', { status: 503 });
      return new Response(url.includes('css2') ? css : 'the font');
    },
  });
  // The calls differ in case, weight and style but come down to the same file, and must share one
  // download while it is still under way.
  const [font] = await Promise.all([
    fonts.installGoogle(project, 'young serif', 400, false),
    fonts.installGoogle(project, 'Young Serif', 700, true),
  ]);
  expect(font).toEqual({ path: 'fonts/YoungSerif/YoungSerif-Regular.ttf', weight: '400', style: 'normal' });
  await fonts.installGoogle(project, 'Young Serif', 400, false);
  expect(asked).toHaveLength(3);
  expect(await readdir(join(project, 'fonts/YoungSerif'))).toEqual(['OFL.txt', 'YoungSerif-Regular.ttf']);
  expect(await readFile(join(project, 'fonts/YoungSerif/OFL.txt'), 'utf8')).toMatch(/^Copyright 2023 The Young Serif/);

  const other = await mkdtemp(join(project, 'other-'));
  await fonts.installGoogle(other, 'Young Serif', 400, false);
  expect(asked, 'what was fetched once comes offline too').toHaveLength(3);

  // The sheet now names an address outside the font service, and the install must end in an error
  // instead of a file.
  css = 'src: url(http://127.0.0.1/secret)';
  await expect(fonts.installGoogle(project, 'Archivo', 400, false)).rejects.toThrow('no file to download');
  await expect(fonts.installGoogle(project, '../x', 400, false)).rejects.toThrow('not a Google font');
});

test('a font of the account hides no Google font, and comes although its first address has run out', async () => {
  let listed = 0;
  const service = async (address: unknown) => {
    if (!String(address).endsWith('/v1/fonts'))
      return new Response('the font', { status: String(address).includes('?1') ? 403 : 200 });
    // Each listing hands out a new address. The first ends in ?1, which is answered with 403, so
    // the install can only succeed after a second listing, with ?2.
    const bold = [{ font_file_url: `https://files.test/a.ttf?${++listed}`, font_sub_family: 'Extra Bold' }];
    return Response.json({ data: { fonts: { Archivo: bold, Harbour: bold } } });
  };
  const google = createGoogleCatalogue(
    fileURLToPath(new URL('../../../../app/resources/google-fonts', import.meta.url)),
  );
  const writes = createProjectWrites({ historyOf: async () => undefined });
  const own = createMakerFonts({
    access: async () => ({ address: 'https://service.test', token: 'token' }),
    google,
    fonts: createProjectFonts({ catalogue: google, writes, cacheFolder: project, fetch: service, pausesMs: [0] }),
    fetch: service,
    log() {},
  });
  // The account lists Archivo too, but the Google catalogue already has it.
  expect(await own.list()).toEqual(['Harbour']);
  const { path, weight } = await own.install(project, 'Harbour', 700, false);
  // The 800 comes from the name Extra Bold, the only file there is, although 700 was asked for.
  expect([weight, await readFile(join(project, path), 'utf8')]).toEqual(['800', 'the font']);
});

test('a report says which service the last font was lost by, and how, as long as that is new', () => {
  // The code sits on the cause and not on the error itself, so the whole chain has to be searched.
  const offline = new Error('offline', { cause: Object.assign(new Error(), { code: 'ENOTFOUND' }) });
  const address = 'https://fonts.gstatic.com/s/lora.woff2';
  expect(fontLossOf('https://x.test/a.ttf', 503, 1.2)).toEqual({ host: 'other', kind: 'http-5xx', ms: 1 });
  // The clock is held before the loss is noted, since the note takes its time from it. Five
  // minutes later the loss is too old for a window of one minute, but not for one of ten.
  vi.useFakeTimers();
  noteFontLoss(fontLossOf(address, offline, 900));
  vi.advanceTimersByTime(5 * 60_000);
  expect(lastFontLoss(60_000)).toEqual({});
  const told = { font_lost_host: 'fonts.gstatic.com', font_lost_kind: 'dns', font_lost_ms: '900' };
  expect(lastFontLoss(10 * 60_000)).toEqual(told);
  vi.useRealTimers();
});
