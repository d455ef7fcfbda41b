import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { expect, test } from 'vitest';
import { editWords, fixWords } from './editWords.ts';
import { mediaClipsOf } from './playingClips.ts';
import { readSpeakerNames, writeSpeakerNames } from './speakers.ts';

const FILM = `<div data-composition-id="f" data-duration="10">
  <video id="talk" src="t.mp4" data-start="0" data-duration="10" data-volume="0.8"></video>
  <p id="late" data-start="6" data-duration="2"></p>
  <p id="over" data-start="1" data-duration="4"></p>
</div>
<script>const tl = gsap.timeline(); tl.to("#late", { x: 1 }, 6);</script>`;
const stretch = { src: 't.mp4', from: 2, to: 3, text: 'um' };

/** Start in the film, first and last second of the file, volume. */
const heard = (html: string) =>
  mediaClipsOf(new HtmlDocument(html)).map(({ start, from, playsTo, element }) =>
    [start, from, playsTo, element.getAttribute('data-volume')].join(' '),
  );
const others = (html: string) =>
  [...html.matchAll(/(?:"f"|"late"|"over")(?: data-start="(\d)")? data-duration="(\d+)"|\}, (\d)\)/g)]
    .flatMap((all) => all.slice(1).filter(Boolean))
    .join(' ');

test('cut words are gone and the film closes up; put back, all is where it was', () => {
  const cut = editWords(FILM, { ...stretch, kind: 'cut' });
  expect([heard(cut), others(cut)]).toEqual([['0 0 2 0.8', '2 3 10 0.8'], '9 5 2 1 3 5']);
  expect(() => editWords(cut, { ...stretch, kind: 'cut' })).toThrow('The film does not play these words.');
  const back = editWords(cut, { ...stretch, kind: 'restore' });
  expect([heard(back), others(back)]).toEqual([['0 0 2 0.8', '2 2 10 0.8'], others(FILM)]);
  expect(() => editWords(FILM, { ...stretch, from: 5, to: 9, kind: 'cut' })).toThrow(
    '“late” is on only during these words.',
  );
});

test('of a longer cut only the words that are asked for come back, and the rest can follow', () => {
  const cut = editWords(FILM, { ...stretch, to: 4, kind: 'cut' });
  const middle = editWords(cut, { ...stretch, from: 2.5, to: 3, kind: 'restore' });
  expect(heard(middle)).toEqual(['0 0 2 0.8', '2 2.5 3 0.8', '2.5 4 10 0.8']);
  const all = editWords(middle, { ...stretch, to: 4, kind: 'restore' });
  expect([heard(all), others(all)]).toEqual([['0 0 2 0.8', '2 2 3 0.8', '3 3 10 0.8'], others(FILM)]);
});

test('fixed words are silenced under new speech, until they are put back', () => {
  const fixed = fixWords(FILM, { ...stretch, audio: 'new.wav', duration: 0.5 });
  expect(heard(fixed)).toEqual(['0 0 2 0.8', '2 2 3 0', '2 0 0.5 0.8', '3 3 10 0.8']);
  expect(heard(editWords(fixed, { ...stretch, kind: 'restore' }))).toEqual(['0 0 2 0.8', '2 2 3 0.8', '3 3 10 0.8']);
});

test('the names of speakers are kept in the film', () => {
  const names = { names: { 't.mp4': { A: 'Ada "A"' } }, into: {} };
  expect(readSpeakerNames(writeSpeakerNames(FILM, names)!)).toEqual(names);
});
