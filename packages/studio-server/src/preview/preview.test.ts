/*
 * Runs the steps that turn a project folder into a preview page: fonts, page additions, the build,
 * signatures, page tags, pins to words, the copy for export, edit ids and slideshows. Tests that
 * need files write them through `write`, mostly wrapped by `film`, into a real temporary folder,
 * then call a step and compare its answer or what lies on disk afterwards. Slow or outside work,
 * such as fetching fonts or reading durations, is replaced by small functions that the test passes
 * in.
 */
import { pinKey } from '@vantora/core/words/wordPins.ts';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hardCutCopy } from '../files/hardCutCopy.ts';
import { buildPreview, compileFilm } from './buildPreview.ts';
import { addToPreview } from './pageAdditions.ts';
import { createPreviewFonts } from './previewFonts.ts';
import { createPreviewPages } from './previewPages.ts';
import { createRepin } from './repin.ts';
import { createSceneSignatures } from './sceneSignature.ts';
import { withSlideshow } from './slideshow.ts';
import { createIdStamps } from './stampIds.ts';

/**
 * Made anew before each test and removed after it, so no file of one test reaches the next.
 */
let dir: string;
beforeEach(() => void (dir = mkdtempSync(join(tmpdir(), 'preview-'))));
afterEach(() => rmSync(dir, { recursive: true }));

const write = (path: string, text: string) => writeFileSync(join(dir, path), text);
const read = (path: string) => readFileSync(join(dir, path), 'utf8');
const film = (body: string) => `<html><head></head><body><div data-composition-id="film">${body}</div></body></html>`;

test('a page does not wait for a font host that hangs; its fonts come later', async () => {
  // Does nothing until the font step is called; from then on it settles that step's promise, so
  // the test decides when the fonts arrive.
  let arrive = (_page: string) => {};
  const fonts = createPreviewFonts({ cacheFolder: dir, fetch, warn() {} }, (_html, onSlow) => {
    // `add` races the fonts against this signal. Without it the call below would never return,
    // since the fonts arrive only after it.
    onSlow?.();
    return new Promise((settle) => (arrive = settle));
  });
  const { html, isWhole } = await fonts.add(film(''), { waits: false });
  expect(isWhole).toBe(false);
  arrive('<style data-vna-fonts="true">@font-face {}</style>');
  // The link in the page names the sheet by key and ending, and `sheet` takes the ending off. What
  // comes back is the text inside the style element, without its tags.
  expect(await fonts.sheet(/\.fonts\/([^"]+)/.exec(html)![1]!)).toBe('@font-face {}');
});

test('only the later pictures of a preview wait, and none of a capture', () => {
  const lazyIn = (capture: boolean) =>
    addToPreview(film('<img src="a.png">'.repeat(6)), { libraryBase: '', capture }).match(/<img loading="lazy"/g)
      ?.length;
  // Of six pictures two are marked. Without a match `?.length` gives undefined, not 0.
  expect([lazyIn(false), lazyIn(true)]).toEqual([2, undefined]);
});

test('a preview knows the videos that its page names, with whatever signs their names are written', async () => {
  // Left is the name as the page writes it, right the name on disk: percent signs, an HTML entity,
  // and an encoded apostrophe beside a plain space.
  const named = { 'Ben%2C%20Anna.mov': 'Ben, Anna.mov', 'Q&amp;A.mov': 'Q&A.mov', 'Tom%27s cut.mov': "Tom's cut.mov" };
  // `other.mov` lies in the folder but no page names it, so it must be missing from the answer.
  for (const name of [...Object.values(named), 'other.mov']) write(name, '');
  write(
    'index.html',
    film(
      Object.keys(named)
        .map((src) => `<video src="${src}" data-duration="1"></video>`)
        .join(''),
    ),
  );
  const page = { path: 'index.html', capture: false };
  const built = await buildPreview({ secondsOf: async () => 1, libraryBase: '' }, dir, page);
  expect(built?.videos.toSorted()).toEqual(Object.values(named).toSorted());
});

test('the pictures of a scene stay good until something that it shows is changed', async () => {
  const host = '<div data-composition-id="card" data-composition-src="card.html" data-duration="2"></div>';
  write('card.html', '<template><div data-composition-id="card"><img src="boat.svg"></div></template>');
  write('boat.svg', '<svg/>');
  write('index.html', film(`<h1>Dawn</h1>${host}`));
  const signatureOf = createSceneSignatures();
  // The last argument stands for the state of the whole project. It differs in each call, because
  // the same value would bring back the kept signature without a look at the files.
  const first = await signatureOf(dir, 'card.html', 'one');
  write('index.html', film(`<h1>Late at night</h1>${host}`));
  expect(await signatureOf(dir, 'card.html', 'two')).toBe(first);
  // The film's page does not name this picture; it is found only by following the scene into
  // card.html.
  write('boat.svg', '<svg></svg>');
  expect(await signatureOf(dir, 'card.html', 'three')).not.toBe(first);
});

test('a scene that is shown in its second mount follows a change of that mount', async () => {
  const host = (id: string, left: number) =>
    `<div data-vna-id="${id}" data-composition-id="card" data-composition-src="card.html" style="left: ${left}px"></div>`;
  write('card.html', '<template><div data-composition-id="card"></div></template>');
  const project = { id: 'film', dir, title: '' };
  const pages = createPreviewPages({
    libraryBase: '',
    // The page's whole text serves as signature, so each write has the scene's signature worked
    // out again.
    signatureOf: async () => read('index.html'),
    build: async () => null,
    fonts: { add: async (html) => ({ html, isWhole: true }) },
    prepare: async () => false,
    storeOf: () => undefined,
  });
  const tagsWith = (left: number) => {
    // Only the second mount moves, from 10 to 20 pixels; the first stays at 0 and must keep its
    // tag.
    write('index.html', film(host('one', 0) + host('two', left)));
    return Promise.all(
      ['one', 'two'].map((mount) => pages.tagOf(project, { path: 'card.html', mount, capture: false })),
    );
  };
  const [before, after] = [await tagsWith(10), await tagsWith(20)];
  expect(before.map((tag, at) => tag === after[at])).toEqual([true, false]);
});

test('a card that is pinned to words follows them when what comes before is cut', async () => {
  // Cuts `from` seconds off the front: the media start rises and the duration falls by the same
  // amount, so the recording still ends at its second 10.
  const talk = (from: number) =>
    `<video id="talk" src="talk.mp4" data-start="0" data-duration="${10 - from}" data-media-start="${from}"></video>`;
  const card = (at: number) =>
    `<p data-start="${at}" data-duration="2" data-words-pin="${pinKey('talk.mp4', 4, 6)}"></p>`;
  write('talk.transcript.json', JSON.stringify({ words: [{ text: 'Holm', start: 4, end: 6 }] }));
  const repin = createRepin();
  // `keep` answers false, so changed pages may be written, and `record` simply runs the write.
  const settle = () => repin(dir, { keep: async () => false, record: (_paths, change) => change() });
  write('index.html', film(talk(0) + card(4)));
  // The word is heard at 4 and the card stands at 4, so nothing is written. This pass also leaves
  // the stamps that the next one is given.
  expect((await settle()).files).toEqual([]);
  write('index.html', film(talk(3) + card(4)));
  await settle();
  // The video now begins at second 3 of the recording, so the word at 4 is heard at 4 - 3 = 1 in
  // the film. The card's own duration stays 2.
  expect(read('index.html')).toBe(film(talk(3) + card(1)));
});

test('at another frame rate a film is exported without its blends, from a copy that goes again', async () => {
  write('index.html', film('<p></p><video data-join="a" data-join-fps="30"></video>'));
  // 30/1 equals the rate noted on the joining video, so no copy is needed.
  expect(await hardCutCopy({ dir, fps: { num: 30, den: 1 } })).toBeUndefined();
  const { composition, done } = (await hardCutCopy({ dir, fps: { num: 24, den: 1 } }))!;
  expect(read(composition!)).toBe(film('<p></p>'));
  await done();
  expect(existsSync(join(dir, composition!))).toBe(false);
});

test('edit ids go into a page, but not into a file that is locked or of another encoding', async () => {
  const page = '<div data-composition-id="main"><p>Café</p></div>';
  writeFileSync(join(dir, 'index.html'), page);
  writeFileSync(join(dir, 'locked.html'), page, { mode: 0o444 });
  // In this encoding the é is a single byte that is not valid UTF-8; read as UTF-8 and written
  // back, it would be lost.
  writeFileSync(join(dir, 'latin.html'), page, 'latin1');
  expect((await createIdStamps()(dir, (_paths, amend) => amend()))?.written).toEqual(['index.html']);
  const parts = { secondsOf: async () => 0, libraryBase: '' };
  // The file itself stays without ids, so they have to be added while the page is compiled.
  expect(await compileFilm(parts, dir, { path: 'locked.html', capture: false })).toContain('<p data-vna-id="');
});

test.each([
  { why: 'a scene gives a slide its time', json: '{"slides":[{"sceneId":"b"}]}', holds: '"start":2,"end":5' },
  { why: 'slides of no scene leave it a film', json: '{"slides":[{"sceneId":"gone"}]}' },
  { why: 'so does a broken manifest', json: '{"slides":' },
])('$why', ({ json, holds }) => {
  // The second paragraph starts at "a", which is where the first one ends: 0 + 2 = 2. With its
  // duration of 3 it ends at 5.
  const scenes = '<p id="a" data-start="0" data-duration="2"></p><p id="b" data-start="a" data-duration="3"></p>';
  const html = `<body><div data-composition-id="main">${scenes}</div><script type="application/vantora-slideshow+json">${json}</script></body>`;
  // Without `holds` the page must come back exactly as it went in, manifest included.
  expect(withSlideshow(html)).toEqual(holds ? expect.stringContaining(holds) : html);
});

test('fonts of the page are asked for early, and those that a script speaks of are not', () => {
  // The second address stands in a string of a script, where it is text and no style rule.
  const page = `<head><style>@font-face { src: url(own.woff2) }</style><script>x = "@font-face { src: url(no.woff2) }"</script></head>`;
  const html = addToPreview(page, { libraryBase: '/libraries', capture: false });
  expect([...html.matchAll(/as="font" crossorigin href="([^"]+)"/g)].map(([, address]) => address)).toEqual([
    'own.woff2',
  ]);
});
