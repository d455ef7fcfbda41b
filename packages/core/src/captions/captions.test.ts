/*
 * Takes captions from spoken words to the texts of a film and back. The first tests feed words
 * straight to the layer builder and the small helpers, and check how they are parted, timed and
 * measured. The later ones share a film, a talk and a look, and hand the html and files that one
 * call answers on to the next: captions are laid, then the film is cut or a line retyped, then
 * they are refitted. `layCaptions` writes nothing into the texts it is given, so the shared film
 * can serve several tests.
 */
import {
  DEFAULT_INPUT_LIMITS,
  deriveDurationS,
  validateCaptionData,
  type CaptionData,
} from '@vantora/studio-contracts/words/captionData.ts';
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { editWords } from '../words/editWords.ts';
import { buildCaptionLayers } from './captionLayers.ts';
import { splitLongWord } from './captionLines.ts';
import { isCaptionTemplate } from './captionPage.ts';
import { layCaptions, refitCaptions } from './layCaptions.ts';
import { retypeCaption } from './retypeCaption.ts';

/**
 * The path is resolved against the working directory of the test run, not against this folder.
 */
const template = readFileSync('app/resources/captions/page.html', 'utf8');
const resolution = { width: 1280, height: 720 };
/**
 * Each word fills four fifths of its step. At 0.5 s that leaves gaps of 0.1 s, too short to end a
 * line, so a break in these tests has another cause than silence.
 */
const say = (text: string, every = 0.5) =>
  text.split(' ').map((word, at) => ({ text: word, start: at * every, end: at * every + every * 0.8 }));
/**
 * The outer list holds the layers, the inner ones the texts of their lines. What is given in
 * `more` takes the place of the defaults.
 */
const linesOf = (
  text: string,
  { clips = [{ start: 0, duration: 60 }], ...more }: Partial<Parameters<typeof buildCaptionLayers>[0]> = {},
) =>
  buildCaptionLayers({ words: say(text), clips, descriptor: {}, resolution, ...more }).map(({ data }) =>
    data.segments.map((line) => line.text),
  );

// In the case of two clips, "two" ends at 5.9 s of the film and "three" starts at 6 s. The pause
// would let the line go on, so only the change of clip can part it. "Dr." stays inside its line
// because `SHORTENED` overrules its point.
test.each([
  {
    why: 'a sentence ends its line, however short',
    said: 'Yes. We sail, Dr. Holt.',
    is: [['Yes.', 'We sail, Dr. Holt.']],
  },
  { why: 'sounds are no words', said: '[laughter] ♪ Ahoy (applause) … there', is: [['Ahoy', 'there']] },
  { why: 'eight short words are too many for a line', said: 'a b c d e f g h', is: [['a b c d e f g', 'h']] },
  {
    why: 'a look may show one word at a time',
    said: 'one two',
    more: { descriptor: { facets: { reveal: 'single-word' } } },
    is: [['one', 'two']],
  },
  {
    why: 'another clip is another line',
    said: 'one two three four',
    more: {
      clips: [
        { start: 5, duration: 1 },
        { start: 6, duration: 9, playbackStart: 1 },
      ],
    },
    is: [['one two', 'three four']],
  },
  {
    why: 'a look that takes little gets more layers',
    said: 'One. Two. Three.',
    more: { descriptor: { inputLimits: { maxSegments: 2 } } },
    is: [['One.', 'Two.'], ['Three.']],
  },
  { why: 'scripts without blanks are joined without', said: '今日 は 船', is: [['今日は船']] },
  { why: 'nothing is said', said: '[music]', is: [] },
])('$why', ({ said, more, is }) => expect(linesOf(said, more)).toEqual(is));

// The words reach the grouping mixed, in the order of their starts. Within a seat the gaps are
// 0.05 s, so each speaker's line goes on although the other's words lie between.
test('what two people say at once is read as two lines, each for long enough', () => {
  const said = (at: number, seat: number, text: string) =>
    text.split(' ').map((word, place) => ({ text: word, seat, start: at + place * 0.3, end: at + place * 0.3 + 0.25 }));
  const words = [...said(0, 0, 'We were not so sure.'), ...said(0.4, 1, 'Yes, I am.')];
  const [layer] = buildCaptionLayers({
    ...{ words: words.toSorted((a, b) => a.start - b.start), clips: [{ start: 0, duration: 9 }] },
    ...{ descriptor: {}, resolution },
  });
  // The first line is spoken from 0 to 1.45 s and the second from 0.4 to 1.25 s, but they are
  // shown one after the other: the second waits until 1 s and stays beyond its last word.
  expect(layer!.data.segments.map(({ end, start, text }) => [text, start, end])).toEqual([
    ['We were not so sure.', 0, 1],
    ['Yes, I am.', 1, 1.6],
  ]);
});

test('a long word is cut between signs, and its time shared by their length', () => {
  // Seven seconds over 70 letters make 0.1 s a letter, so a full piece of 30 gets 3 s and the last
  // 10 letters get 1 s.
  const pieces = splitLongWord({ text: 'x'.repeat(70), start: 1, end: 8 }, 30);
  expect(pieces.map(({ text, start, end }) => [text.length, start, end])).toEqual([
    [30, 1, 4],
    [30, 4, 7],
    [10, 7, 8],
  ]);
  // The sailing boat is a sign and a variation selector, one unit each, and they stay together. A
  // ship takes two units, so a second sign would make four, above the limit of three.
  expect(splitLongWord({ text: '⛵️🚢🚢', start: 0, end: 1 }, 3).map(({ text }) => text)).toEqual(['⛵️', '🚢', '🚢']);
});

test('caption data is as long as its last word, and says which limit it breaks', () => {
  expect(deriveDurationS()).toBe(0);
  // An end given as numeric text counts, while one that is no number, a word without an end and a
  // segment without words are passed over.
  expect(deriveDurationS([{ words: [{ end: '12.5' }, { end: 'late' }, {}] }, {}])).toBe(12.5);
  const word = { text: 'x'.repeat(31), start: 0, end: 1 };
  const data: CaptionData = { version: 1, displayMode: 'full', resolution, segments: [{ ...word, words: [word] }] };
  expect(validateCaptionData({ ...data, colors: { text: '#abc', highlight: '#A1B2C3' } })).toEqual(['maxCharsPerWord']);
  // With the limit raised to the word's 31 letters only the colour is left to complain of: three
  // or six hex digits pass, four do not.
  const limits = { ...DEFAULT_INPUT_LIMITS, maxCharsPerWord: 31 };
  expect(validateCaptionData({ ...data, colors: { text: '#abcd' } }, limits)).toEqual(['colors']);
});

const words = say('So um, we </script><b>sail today.', 1);
const film = {
  html: `<!doctype html><html><body><div id="film" data-composition-id="film" data-width="1280" data-height="720" data-duration="10">
  <video id="talk" data-vna-id="v-1" src="talk.mp4" data-start="2" data-duration="8" data-track-index="0"></video>
</div></body></html>`,
  files: {},
};
const said = { src: 'talk.mp4', words };
const look = { id: 'clean', template };
/**
 * The match stops at the first closing script tag. Were the one in the spoken word not escaped,
 * the data would be cut short and `JSON.parse` would throw.
 */
const dataIn = (page: string): CaptionData => JSON.parse(/class="caption-data">(.*?)<\/script>/.exec(page)![1]!);

test('captions are laid over a film, go with its cuts, come back with its words, and change their look in place', () => {
  const laid = layCaptions(film, said, look)!;
  const [[path, page]] = Object.entries(laid.files) as [[string, string]];
  expect(path).toBe('compositions/captions-talk.html');
  expect(laid.html).toContain('data-start="2"');
  // A word cannot end the script that it stands in.
  expect(dataIn(page).segments.map(({ text }) => text)).toEqual(['So um, we </script><b>sail today.']);
  expect(page).toContain('data-width="1280"');

  const texts = { html: laid.html, files: laid.files };
  const um = { src: 'talk.mp4', from: 1, to: 2, text: 'um,' };
  const cut = editWords(texts, [{ ...um, kind: 'cut' }], { by: 'person', wordsOf: () => words });
  const followed = refitCaptions({ html: cut.html, files: { ...texts.files, ...cut.files } }, said, {})!;
  // The cut leaves two clips, and so two lines. Times count from the start of the layer: "we" was
  // said at 2 s, and moves to 1 s as the second before it is gone.
  expect(dataIn(followed.files[path]!).segments).toMatchObject([
    { text: 'So', start: 0 },
    { text: 'we </script><b>sail today.', start: 1 },
  ]);
  const back = editWords({ html: followed.html, files: followed.files }, [{ ...um, kind: 'restore' }], {
    by: 'person',
    wordsOf: () => words,
  });
  const again = refitCaptions({ html: back.html, files: followed.files }, said, {})!;
  // Compares the whole page: refitting replaces nothing but the data, so the restored words give
  // back exactly what was laid at first.
  expect(again.files[path]).toBe(page);

  // Starts from the film before the cut. The one host and its file are used again under the new
  // look, and five words shown singly make five lines in one layer.
  const other = layCaptions(texts, said, { ...look, id: 'bold', facets: { reveal: 'single-word' } })!;
  expect(other.html.match(/data-caption-style="[^"]*"/g)).toEqual(['data-caption-style="bold"']);
  expect([Object.keys(other.files), other.removed, other.lines]).toEqual([[path], [], 5]);
});

test('what a person writes into a line stays through cuts and another look, and goes when it is what was heard', () => {
  const laid = layCaptions(film, said, look)!;
  const [[scene, page]] = Object.entries(laid.files) as [[string, string]];
  const linesIn = (text: string) => dataIn(text).segments.map(({ text: line }) => line);
  // Retypes the line shown at 4 s of the film, then refits. `refitCaptions` answers only pages
  // that have changed, hence the fall back to the file that went in.
  const type = (html: string, words: string, file = page) => {
    const texts = { html, files: { [scene]: file } };
    const typed = retypeCaption(texts, said.words, { recording: 'talk.mp4', scene, time: 4 }, words)!;
    return { html: typed, file: refitCaptions({ ...texts, html: typed }, said, {})!.files[scene] ?? file };
  };
  const typed = type(laid.html, 'So um, we >all< will sail');
  expect(linesIn(typed.file)).toEqual(['So um, we >all< will sail']);
  // ">all< will" stands in place of the one word heard from 3 to 3.8 s, so each of the two gets
  // 0.4 s. "sail" takes the time of "today.", and the untouched words keep theirs.
  expect(dataIn(typed.file).segments[0]!.words.map(({ start, text }) => [start, text])).toEqual([
    [0, 'So'],
    [1, 'um,'],
    [2, 'we'],
    [3, '>all<'],
    [3.4, 'will'],
    [4, 'sail'],
  ]);
  const bold = layCaptions({ html: typed.html, files: { [scene]: typed.file } }, said, { ...look, id: 'bold' })!;
  expect(linesIn(bold.files[scene]!)).toEqual(['So um, we >all< will sail']);
  const less = type(typed.html, 'So um, we sail', typed.file);
  expect(linesIn(less.file)).toEqual(['So um, we sail']);
  const back = type(typed.html, 'So um, we </script><b>sail today.', typed.file);
  // Typing what was heard leaves no trace of the edit in the film's page either.
  expect(back).toEqual({ html: laid.html, file: page });
  expect(retypeCaption({ ...film, files: {} }, said.words, { recording: 'talk.mp4', scene, time: 4 }, 'x')).toBeNull();
});

test('a line that is shorter now, or has lost its full stop, does not run into the next one', () => {
  const talk = { src: 'talk.mp4', words: say('You sail. We stay.', 0.5) };
  const laid = layCaptions(film, talk, look)!;
  const [[scene]] = Object.entries(laid.files) as [[string, string]];
  // The video starts at 2 s, so 2.2 s of the film falls into the first line.
  const line = { recording: 'talk.mp4', scene, time: 2.2 };
  // Only 0.1 s lies between the two sentences. Without the full stop, neither the pause nor the
  // number of words would keep "We stay." out of the first line. Each round starts again from the
  // captions as laid.
  for (const words of ['They all went out', 'Nobody', 'sail.']) {
    const html = retypeCaption(laid, talk.words, line, words)!;
    const page = refitCaptions({ ...laid, html }, talk, {})!.files[scene]!;
    expect(dataIn(page).segments.map(({ text }) => text)).toEqual([words, 'We stay.']);
  }
});

test('captions that lose a layer lose its file, and no file that somebody else wrote', () => {
  const short = { ...look, inputLimits: { maxSegments: 1 }, facets: { reveal: 'single-word' } };
  const laid = layCaptions(film, said, short)!;
  expect(laid.layers).toBe(5);
  const paths = Object.keys(laid.files);
  // Now the second host leads to a page without the marks of a caption page.
  const files = { ...laid.files, [paths[1]!]: '<div data-composition-id="mine"></div>' };
  const one = layCaptions({ html: laid.html, files }, said, look)!;
  // The first file is written over and the last three are reported as removed. The second is in
  // neither list, though its host leaves the film like the others.
  expect([Object.keys(one.files), one.removed]).toEqual([[paths[0]], paths.slice(2)]);
  expect(one.html.match(/data-caption-layer/g)).toHaveLength(1);
  // More words than layers: the look has to be applied again.
  expect(refitCaptions({ html: one.html, files: one.files }, said, short)).toBeNull();
});

test('a page that answers in place of a look is none', () => {
  // Also holds the template to `CONTRACT_VERSION`: if one changes without the other, the first
  // answer turns false.
  expect(
    [template, '<html><head></head><body>Welcome to the hotel. Sign in.</body></html>'].map(isCaptionTemplate),
  ).toEqual([true, false]);
});
