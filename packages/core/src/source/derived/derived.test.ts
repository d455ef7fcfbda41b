/*
 * Runs small pages through the functions that cut out, clean, change or underlay a picture or
 * clip, and reads the markup they give back. Everything passes as text: the html of one call is
 * the input of the next, and the returned vnaId names the layer that a later call replaces. The
 * first four tests share one page, one set of files and one request, varied by spreading into new
 * objects. The video tests bring their own markup, because their results hang on its timing
 * attributes.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { expect, test } from 'vitest';
import {
  cleanedPictureMarkup,
  derivedClipMarkup,
  restoreOriginalMarkup,
  showCleanedEverywhere,
} from './changedInPlace.ts';
import { backdropMarkup } from './backdropMarkup.ts';
import { cutoutMarkup, type CutoutRequest } from './cutoutMarkup.ts';
import { playedSpanOf } from './playedSpan.ts';

/**
 * Spaces, brackets and quotes in these names make the encoding visible: the expected addresses
 * hold %20 and %22.
 */
const files = new Set([
  'assets/Photo (1).png',
  'assets/cut "a".png',
  'assets/clean.png',
  'assets/clean2.png',
  'a.mp4',
  'b.mp4',
  'assets/wood.jpg',
]);
/**
 * The page lies in a folder, so its addresses need ../ to reach assets.
 */
const place = { folder: 'scenes', has: (path: string) => files.has(path) };
/**
 * The photo has no data-duration and so counts as 3 seconds long, from 2 to 5. The .clip rule
 * gives it a position, inset, width and height that a layer can copy. The picture in the section
 * has none of these, nor an id or a start of its own.
 */
const film = `<style>.clip { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover } #photo { opacity: 0.9 }</style>
<div data-composition-id="film">
  <img class="clip wide" id="photo" data-vna-id="p" src="../assets/Photo%20(1).png" data-start="2" data-track-index="1">
  <p class="clip" data-start="4" data-duration="2" data-track-index="2">over it</p>
  <p class="clip" data-start="5" data-duration="1" data-track-index="3">just after it</p>
  <section data-start="1" data-duration="4"><img data-vna-id="n" src="../assets/Photo%20(1).png"></section>
</div>`;
const request: CutoutRequest = {
  target: { vnaId: 'p' },
  asset: 'assets/Photo (1).png',
  file: 'assets/cut "a".png',
  object: 'dog',
  origin: { x: 0.5, y: 0.25 },
  styles: { outline: false, shadow: true, texture: null },
};
/**
 * Parses the text afresh each time, so the checks see what was written and not a tree still in
 * memory.
 */
const at = (html: string, id: string) => new HtmlDocument(html).getElementById(id)!;

test('a cut-out lies on its picture, for as long, on the next free track; a new one takes its place', () => {
  const texture = {
    id: 'wood',
    projectPath: 'assets/wood.jpg',
    strength: 2,
    blend: 'x; color: red',
    scale: 1,
    tint: '#102030',
  };
  const first = cutoutMarkup(film, place, { ...request, styles: { ...request.styles, texture } });
  const layer = at(first.html, 'dog-cutout');
  const names = ['class', 'data-start', 'data-duration', 'data-track-index', 'data-derived-from', 'data-label'];
  // The picture shows from 2 to 5 on track 1. The words from 4 to 6 hold track 2; those on track 3
  // begin at 5, just as it ends, which is no overlap, so 3 is free.
  expect(names.map((name) => layer.getAttribute(name))).toEqual(
    ['clip wide', '2', '3', '3', '#photo', 'Dog cutout (from Photo (1).png)'], // over the words that show meanwhile
  );
  expect(layer.getAttribute('style')).toContain('transform-origin: 50% 25%');
  expect(layer.children[0]!.getAttribute('src')).toBe('../assets/cut%20%22a%22.png');
  // The strength of 2 comes out as opacity 1, and the blend that carries a second declaration
  // comes out as normal.
  const drawn = layer.children[1]!.getAttribute('style')!;
  expect(drawn).toContain('mask-image: url("../assets/cut%20%22a%22.png")');
  expect(drawn).toContain('mix-blend-mode: normal; opacity: 1');
  // The id rule has to reach the new layer too. Inside :is() both are ids, so the rule weighs as
  // much as before.
  expect(first.html).toContain(':is(#photo, #dog-cutout) { opacity: 0.9 }');

  const second = cutoutMarkup(first.html, place, { ...request, object: 'cat', replaces: first.vnaId });
  expect(second.vnaId).toBe(first.vnaId);
  // Still 3: had the old layer been counted while looking for a track, it would have held 3 itself
  // and pushed this one up.
  expect(at(second.html, 'cat-cutout').getAttribute('data-track-index')).toBe('3');
  expect(second.html).not.toContain('id="dog-cutout"');
});

test('a cut-out moves as its picture does, around the same point', () => {
  const moving = `${film}\n<script>const tl = gsap.timeline();\ntl.to("#photo", { scale: 1.2, duration: 3 }, 2);</script>`;
  const first = cutoutMarkup(moving, place, request);
  expect(first.html).toContain('tl.to("#dog-cutout", { scale: 1.2, duration: 3 }, 2);');
  // The copied tween scales the layer; an origin of its own would make it grow around another
  // point than the picture does.
  expect(at(first.html, 'dog-cutout').getAttribute('style')).not.toContain('transform-origin');
  const { html } = cutoutMarkup(first.html, place, { ...request, object: 'cat', replaces: first.vnaId });
  // The replaced layer's tween has to go with it, or the script would keep moving an id that no
  // longer exists.
  expect(html.match(/tl\.to\("#[a-z-]+/g)).toEqual(['tl.to("#photo', 'tl.to("#cat-cutout']);
});

test('a picture in a group has its cut-out there, wherever the page lays it', () => {
  const { html } = cutoutMarkup(film, place, { ...request, target: { vnaId: 'n' } });
  const layer = at(html, 'dog-cutout');
  expect(layer.parentElement!.tagName).toBe('section');
  // Without a start of its own the layer shows when its section does.
  expect([layer.getAttribute('class'), layer.hasAttribute('data-start')]).toEqual(['', false]);
  // This picture has no id, so one is made from its file: "Photo (1).png" loses its ending and
  // becomes photo-1, which also names the anchor.
  expect(layer.getAttribute('style')).toContain('position-anchor: --photo-1');
  expect(at(html, 'photo-1').getAttribute('style')).toBe('anchor-name: --photo-1');
});

test('what was removed from a picture adds up, goes everywhere, and is taken back', () => {
  const clean = {
    target: { vnaId: 'p' },
    asset: request.asset,
    file: 'assets/clean.png',
    object: 'bin',
    where: 'centre',
  };
  const once = cleanedPictureMarkup(film, place, clean);
  // The second cleaning starts from the first one's file, yet the label and the way back still
  // lead to the original.
  const twice = cleanedPictureMarkup(once.html, place, {
    ...clean,
    asset: clean.file,
    file: 'assets/clean2.png',
    object: 'car',
  });
  const picture = at(twice.html, 'photo');
  expect(picture.getAttribute('data-derived-edit')).toBe('removed: bin, centre; removed: car, centre');
  expect(picture.getAttribute('data-label')).toBe('Photo (1).png (bin, car removed)');
  const spread = showCleanedEverywhere(twice.html, place, {
    ...{ original: request.asset, file: 'assets/clean2.png' },
    chain: picture.getAttribute('data-derived-edit')!,
  });
  // One picture still showed the original and is updated; with the one already cleaned, the file
  // is named twice.
  expect([spread.updated, spread.html.match(/clean2\.png/g)!.length]).toEqual([1, 2]);
  expect(restoreOriginalMarkup(twice.html, 'p')).toContain('src="../assets/Photo%20(1).png" data-start="2"');
  expect(restoreOriginalMarkup(film, 'p')).toBeUndefined();
});

test('a changed clip plays on from the same moment, and what was trimmed since stays trimmed', () => {
  const clip =
    '<video data-vna-id="v" src="a.mp4" data-start="0" data-duration="4" data-playback-rate="2" data-playback-start="10"></video>';
  const root = { ...place, folder: '' };
  const video = (html: string) => new HtmlDocument(html).querySelector('video')!;
  // 4 seconds at double speed use 8 seconds of the file, so 10 to 18.
  expect(playedSpanOf(video(clip))).toEqual({ start: 10, end: 18 });
  const changed = {
    target: { vnaId: 'v' },
    asset: 'a.mp4',
    file: 'b.mp4',
    edit: 'background-removed',
    mediaStart: 9,
  } as const;
  const { html } = derivedClipMarkup(clip, root, changed);
  // The new file begins at second 9 of the old one, so the moment at 10 is now at 1.
  expect(video(html).getAttribute('data-media-start')).toBe('1');
  const trimmed = html.replace('data-media-start="1"', 'data-media-start="2.5"');
  const back = video(restoreOriginalMarkup(trimmed, 'v')!);
  // Second 2.5 of the new file is 9 + 2.5 = 11.5 of the old, written to the attribute that the
  // clip used at first.
  expect(['src', 'data-playback-start', 'data-media-start'].map((name) => back.getAttribute(name))).toEqual([
    'a.mp4',
    '11.5',
    null,
  ]);
  // The markup now plays b.mp4 while the request still names a.mp4.
  expect(() => derivedClipMarkup(html, root, changed)).toThrow("isn't a video any more");
});

test('a background lies under its clip, as long and as large, on a free track, and moves along', () => {
  const html = `<style>#talk { opacity: 0.9 }</style><div data-composition-id="film">
  <video id="talk" class="clip" data-vna-id="t" src="../a.mp4" data-start="1" data-duration="3" data-media-start="4" data-track-index="1" style="position: absolute; inset: 0; width: 100%; height: 100%; z-index: 2; border: 4px solid"></video>
  <p class="clip" data-start="0" data-duration="9" data-track-index="0">words</p></div>
<script>const tl = gsap.timeline();\ntl.to("#talk", { x: 20 }, 1);</script>`;
  const made = backdropMarkup(html, place, {
    target: { vnaId: 't' },
    file: 'b.mp4',
    kind: 'video',
    label: 'Harbour',
    seconds: 3,
  });
  const layer = at(made.html, 'talk-background');
  const names = ['src', 'class', 'data-start', 'data-duration', 'data-track-index', 'data-media-start'];
  // Track 0 is taken by the words for all 9 seconds and nothing lies below it, so the search goes
  // up to 2. The clip's media start is not carried over to the other file.
  expect(names.map((name) => layer.getAttribute(name))).toEqual(['../b.mp4', 'clip', '1', '3', '2', null]);
  // Both have z-index 2, so the order in the page decides: what comes first is painted underneath.
  expect(made.html.indexOf('id="talk-background"')).toBeLessThan(made.html.indexOf('id="talk"'));
  expect(layer.getAttribute('style')).toMatch(/inset: 0; .*object-fit: cover; z-index: 2$/);
  expect(layer.getAttribute('style')).not.toContain('4px');
  expect(made.html).toContain('tl.to("#talk-background", { x: 20 }, 1);');
  expect(made.html).toContain(':is(#talk, #talk-background) { opacity: 0.9 }');
});
