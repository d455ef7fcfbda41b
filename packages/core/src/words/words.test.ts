import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { wordSpans } from '@vantora/studio-contracts/words/wordSpans.ts';
import { expect, test } from 'vitest';
import { recordingClips } from '../captions/recordingClips.ts';
import { blendsOf, withoutStaleBlends } from '../facts/blends.ts';
import { relabelRenamedMedia } from '../source/relabelRenamedMedia.ts';
import { renameCompositionId } from '../source/renameCompositionId.ts';
import { withoutStrayAttributes } from '../source/strayAttributes.ts';
import { mediaClipsOf, playingClips } from './playingClips.ts';
import { sceneFiles } from './sceneFiles.ts';
import { filmSpeechOf, pinKey, pinStampsOf, repinPage } from './wordPins.ts';

const film = (body: string) => `<div data-composition-id="film">\n${body}\n</div>`;
const twoPieces = [
  '<video src="a.mp4" data-start="0" data-duration="2"></video>',
  '<video src="a.mp4" data-start="2" data-duration="2" data-media-start="3"></video>',
].join('\n  ');
/** Over the film's second 2. `cut`: the seconds of the recording on both sides. */
const blendAt = (cut: string) =>
  `<video src="b.mp4" data-start="1.9" data-duration="0.2" data-join="1" data-join-cut="${cut}"></video>`;
const clip = (id: string, start: number, duration: number, from: number, more = '', tag = 'video') =>
  `<${tag} id="${id}" src="talk.mp4" data-start="${start}" data-duration="${duration}" data-media-start="${from}" ${more}></${tag}>`;
const playing = (start: number, duration: number, playbackStart: number, playbackRate = 1) => ({
  start,
  duration,
  playbackStart,
  playbackRate,
});

test.each([
  { why: 'a fast clip plays a word sooner and shorter', clips: [playing(10, 2, 1, 2)], heard: ['10.5-11'] },
  {
    why: 'a word that goes on over a cut is heard once',
    clips: [playing(0, 2.4, 0), playing(2.4, 2, 2.6)],
    heard: ['2-2.8'],
  },
  { why: 'picture and sound say it together', clips: [playing(0, 5, 0), playing(0, 5, 0)], heard: ['2-3'] },
  { why: 'a second take says it again', clips: [playing(0, 3, 0), playing(3, 1, 2)], heard: ['2-3', '3-4'] },
  { why: 'the sliver that a cut leaves is no word', clips: [playing(0, 2.01, 0)], heard: [] },
  { why: 'a clip that stands still says nothing', clips: [playing(0, 5, 2, 0)], heard: [] },
])('$why', ({ clips, heard }) => {
  const spans = wordSpans([{ text: 'so', start: 2, end: 3 }], clips);
  expect(spans.map(({ start, end }) => `${+start.toFixed(3)}-${+end.toFixed(3)}`)).toEqual(heard);
});

test('a take plays with the sound that is linked to it and in step', () => {
  const link = 'data-link="one"';
  const sounds = clip('own', 1, 4, 3, link, 'audio') + clip('slipped', 0, 5, 0, link, 'audio');
  const html = film(clip('take', 0, 5, 2, link) + sounds + clip('tone', 5, 1, 9, 'data-words-room-tone'));
  const clips = mediaClipsOf(new HtmlDocument(html));
  const ids = (family?: string) => playingClips(clips, () => true, family).map(({ element }) => element.id);
  expect([ids('take'), ids()]).toEqual([
    ['take', 'own'],
    ['take', 'own', 'slipped'],
  ]);
});

test('scenes are collected once each, the nearest twenty', async () => {
  const mount = (name: string) => `<div data-composition-src='${name}'></div>`;
  const names = Array.from({ length: 25 }, (_, at) => `${at}.html`);
  const read = async (path: string) => (path === '1.html' ? null : mount('0.html') + mount('deep.html'));
  const few = await sceneFiles(film(names.slice(0, 3).map(mount).join('')), read, { '2.html': 'changed' });
  expect([Object.keys(few), few['2.html']]).toEqual([['0.html', '2.html', 'deep.html'], 'changed']);
  expect(Object.keys(await sceneFiles(film(names.map(mount).join('')), read)).at(-1)).toBe('20.html');
});

test('a scene that begins in its middle says its words as much sooner', () => {
  const place = '<div data-composition-src="talk.html" data-start="5" data-duration="3" data-media-start="2"></div>';
  const files = { 'talk.html': film(clip('a', 1, 9, 4)) };
  const html = film(place);
  const speech = filmSpeechOf(new Map([['index.html', html], ...Object.entries(files)]));
  expect(speech.clips.get('talk.mp4')).toMatchObject([{ start: 4, playbackStart: 4 }]);
  expect(recordingClips({ html, files }, 'talk.mp4')).toMatchObject([{ start: 5, duration: 3, playbackStart: 5 }]);
});

const pin = `data-words-pin="${pinKey('talk.mp4', 4, 6)}"`;
const card = (start: number, duration: number, pinned = true) =>
  `<p data-start="${start}" data-duration="${duration}"${pinned ? ` ${pin}` : ''}>Hi</p>`;
const shorter = clip('a', 0, 1, 0) + clip('b', 1, 7, 3);
const without = clip('a', 0, 4, 0) + clip('b', 4, 4, 6);

test.each([
  { why: 'follows a cut before its words', clips: shorter, now: card(4, 2), after: card(2, 2) },
  { why: 'shrinks with them', clips: clip('a', 0, 5, 0), now: card(4, 2), after: card(4, 1) },
  { why: 'goes with the last of them', clips: without, now: card(4, 2), after: '' },
  { why: 'stays where a hand has put it', clips: without, now: card(7, 2), after: card(7, 2, false) },
  { why: 'waits for a transcript', clips: shorter, now: card(4, 2), after: card(4, 2), isKnown: false },
  { why: 'outlives a recording that is not in the film', clips: '', now: card(4, 2), after: card(4, 2) },
])('a pinned element $why', ({ clips, now, after, isKnown = true }) => {
  const html = film(clips + now);
  const said = [4, 5].map((start) => ({ text: 'word', start, end: start + 1 }));
  const words = new Map(isKnown ? [['talk.mp4', said]] : []);
  const speech = filmSpeechOf(new Map([['index.html', html]]));
  expect(repinPage('index.html', html, { speech, words, before: pinStampsOf(card(4, 2)) }).html).toBe(
    film(clips + after),
  );
});

test.each([
  {
    why: 'a composition gets another id, and no longer name loses its end',
    change: (html: string) => renameCompositionId(html, 'new-one'),
    before: `<i data-composition-id = 'main'>[data-composition-id=main] __timelines.main __timelines.main2 __timelines[\`main\`]`,
    after: `<i data-composition-id = 'new-one'>[data-composition-id=new-one] __timelines["new-one"] __timelines.main2 __timelines[\`new-one\`]`,
  },
  {
    why: 'stray attributes go, and only from tags',
    change: withoutStrayAttributes,
    before: '<p class="a"="" ="">"=""</p><script>if (a<b) c = \'"=""\'; d>e</script>',
    after: '<p class="a">"=""</p><script>if (a<b) c = \'"=""\'; d>e</script>',
  },
  {
    why: 'clips follow the name of their file, unless somebody has named them',
    change: (html: string) => relabelRenamedMedia(html, 'index.html', 'Old Dog.png', 'assets/Rex.png'),
    before:
      '<img id="old_dog_2" src="assets/Rex.png"><img data-label="My pet" src="assets/Rex.png">' +
      '<i data-derived-from="#old_dog_2" data-label="Ear cutout (from Old Dog)"></i><img id="old_dog" src="x.png">',
    after:
      '<img data-label="Rex" id="old_dog_2" src="assets/Rex.png"><img data-label="My pet" src="assets/Rex.png">' +
      '<i data-derived-from="#old_dog_2" data-label="Ear cutout (from Rex)"></i><img id="old_dog" src="x.png">',
  },
  {
    why: 'blends go with their lines',
    change: (html: string) => blendsOf(html)!.withoutBlends,
    before: film('<p></p>\n  <video data-join="1" data-join-fps="30000/1001"></video>'),
    after: film('<p></p>'),
  },
  {
    why: 'a blend goes with its cut',
    change: withoutStaleBlends,
    before: film(`${twoPieces}\n  ${blendAt('2 3')}\n  ${blendAt('2 5')}`),
    after: film(`${twoPieces}\n  ${blendAt('2 3')}`),
  },
])('$why', ({ change, before, after }) => expect(change(before)).toBe(after));
