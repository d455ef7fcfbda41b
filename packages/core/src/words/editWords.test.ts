/*
 * Runs one small film through cuts, restores, mutes and fixes, and reads the outcome back from the
 * HTML that comes out. Every step opens that text afresh, so whatever a later restore needs must
 * have been kept in the page itself. Two readers summarise a result: one gives what the recording
 * plays and when, the other the times of everything around it. Most tests then compare these
 * summaries with those of the untouched film.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { expect, test } from 'vitest';
import { editWords, fixWords } from './editWords.ts';
import { mediaClipsOf } from './playingClips.ts';
import { readSpeakerNames, writeSpeakerNames } from './speakers.ts';

/**
 * The clip starts at 0 and plays from its first second, so seconds of the file and of the film are
 * equal until something is cut. Of the other elements, one begins behind the stretch from 2 to 3
 * and one plays across it, so a cut must move the first and shorten the second.
 */
const FILM = `<div data-composition-id="f" data-duration="10">
  <video id="talk" src="t.mp4" data-start="0" data-duration="10" data-volume="0.8"></video>
  <p id="late" data-start="6" data-duration="2"></p>
  <p id="over" data-start="1" data-duration="4"></p>
</div>
<script>const tl = gsap.timeline(); tl.to("#late", { x: 1 }, 6);</script>`;
const stretch = { src: 't.mp4', from: 2, to: 3, text: 'um' };

/**
 * A refusal is thrown, since the answer would otherwise hold the unchanged text and look like a
 * success.
 */
function edit(html: string, change: WordEdit, by: 'agent' | 'person' = 'person'): string {
  const answer = editWords({ html, files: {} }, [change], { by });
  if (answer.firstRefusal) throw new Error(answer.firstRefusal);
  return answer.html;
}

/** Start in the film, first and last second of the file, volume. */
const heard = (html: string) =>
  mediaClipsOf(new HtmlDocument(html)).map(({ start, from, playsTo, element }) =>
    [start, from, +playsTo.toFixed(3), element.getAttribute('data-volume')].join(' '),
  );
/**
 * Digits in document order: length of the film, start and length of each paragraph, position of
 * the tween. The untouched film gives "10 6 2 1 4 6". Starts and positions match only as one whole
 * digit.
 */
const others = (html: string) =>
  [...html.matchAll(/(?:"f"|"late"|"over")(?: data-start="(\d)")? data-duration="(\d+)"|\}, (\d)\)/g)]
    .flatMap((all) => all.slice(1).filter(Boolean))
    .join(' ');

test('cut words are gone and the film closes up; put back, all is where it was', () => {
  const cut = edit(FILM, { ...stretch, kind: 'cut' });
  expect([heard(cut), others(cut)]).toEqual([['0 0 2 0.8', '2 3 10 0.8'], '9 5 2 1 3 5']);
  const endsWithClips = edit(FILM.replace('>', ' data-vna-grown="0 10">'), { ...stretch, kind: 'cut' });
  expect(endsWithClips, 'a film that ends with its clips still does').toContain('data-vna-grown="0 9"');
  expect(edit(endsWithClips, { ...stretch, kind: 'restore' })).toContain('data-vna-grown="0 10"');
  expect(() => edit(cut, { ...stretch, kind: 'cut' })).toThrow('The film does not play these words.');
  const back = edit(cut, { ...stretch, kind: 'restore' });
  expect([heard(back), others(back)]).toEqual([['0 0 10 0.8'], others(FILM)]);
  // The paragraph from 6 to 8 lies wholly within this cut, so its element goes, and its tween at 6
  // stays only as a remark in the script. Both must return.
  const without = edit(FILM, { ...stretch, from: 5, to: 9, kind: 'cut' });
  expect(new HtmlDocument(without).querySelector('#late')).toBeNull();
  expect(others(edit(without, { ...stretch, from: 5, to: 9, kind: 'restore' }))).toBe(others(FILM));
});

// In the first script the position is relative: 5, plus GSAP's default duration of 0.5, plus 0.5,
// makes 6.
test.each([
  'tl.to("#over", { y: 1 }, 5).to("#late", { x: 1 }, "+=0.5");',
  'for (const [who, at] of [["#over", 1], ["#late", 6]]) tl.to(who, { x: 1 }, at);',
])('an animation follows its clip over a cut, whatever it counts from: %s', (tweens) => {
  const film = FILM.replace(/tl\.to.*;/, tweens);
  const cut = edit(film, { ...stretch, kind: 'cut' });
  expect(cut).toContain('.to("#late", { x: 1 }, 5)');
  // The time comes back as a plain number; neither the relative position nor the loop is expected
  // again.
  expect(edit(cut, { ...stretch, kind: 'restore' })).toContain('.to("#late", { x: 1 }, 6)');
});

test('of a longer cut only the words that are asked for come back, and the rest can follow', () => {
  const cut = edit(FILM, { ...stretch, to: 4, kind: 'cut' });
  const middle = edit(cut, { ...stretch, from: 2.5, to: 3, kind: 'restore' });
  // Hidden are now 2 to 2.5 and 3 to 4, so the half second between them is a piece of its own.
  expect(heard(middle)).toEqual(['0 0 2 0.8', '2 2.5 3 0.8', '2.5 4 10 0.8']);
  const all = edit(middle, { ...stretch, to: 4, kind: 'restore' });
  expect([heard(all), others(all)]).toEqual([['0 0 10 0.8'], others(FILM)]);
});

test('an agent puts back what an agent has cut, and nothing of the person', () => {
  const restore = { ...stretch, kind: 'restore' } as const;
  expect(heard(edit(edit(FILM, { ...stretch, kind: 'cut' }, 'agent'), restore, 'agent'))).toEqual(heard(FILM));
  // The same refusal is reached in two ways: a cut is checked against the time that agents have
  // hidden, a mute is found while undoing silence.
  for (const kind of ['cut', 'mute'] as const)
    expect(() => edit(edit(FILM, { ...stretch, kind }), restore, 'agent')).toThrow('The person cut or changed these');
});

test('what was cut goes with its clip, wherever that is moved, and is gone with it', () => {
  const cut = edit(FILM, { ...stretch, kind: 'cut' });
  const moved = cut.replace('data-start="2" data-duration="7"', 'data-start="12" data-duration="7"');
  // The piece keeps its new start at 12 and gains its missing second there, without joining the
  // first piece.
  expect(heard(edit(moved, { ...stretch, kind: 'restore' }))).toEqual(['0 0 2 0.8', '12 2 10 0.8']);
  const without = cut.replace(/<video id="talk-2".*<\/video>/, '');
  expect(() => edit(without, { ...stretch, kind: 'restore' })).toThrow('Nothing was cut');
  // Each hidden stretch is stored with one "seconds" key, so a single match means that the record
  // of the deleted piece is gone.
  expect(edit(without, { ...stretch, from: 0, to: 1, kind: 'cut' }).match(/seconds/g)).toHaveLength(1);
});

test('fixed words are silenced under new speech, until they are put back', () => {
  const answer = fixWords({ html: FILM, files: {} }, { ...stretch, audio: 'new.wav', duration: 0.5 });
  const { html } = answer as { html: string };
  // Nothing closes up here: the middle piece stays at volume 0, and the new speech starts with it
  // at the clip's former volume.
  expect(heard(html)).toEqual(['0 0 2 0.8', '2 2 3 0', '3 3 10 0.8', '2 0 0.5 0.8']);
  expect(heard(edit(html, { ...stretch, kind: 'restore' }))).toEqual(heard(FILM));
});

test('the names of speakers are kept in the film', () => {
  const names = { names: { 't.mp4': { A: 'Ada "A"' } }, into: {} };
  expect(readSpeakerNames(writeSpeakerNames(FILM, names)!)).toEqual(names);
});
