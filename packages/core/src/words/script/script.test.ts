/*
 * Runs the script's functions on small made-up talks: words are laid into the blocks of clips,
 * word edits are written into a film's text and read back, and words are searched for sentences,
 * repeated lines, fillers and likely cuts. The tests with a film go the full round of edit, marks,
 * blocks and restore; the others build their words directly. Many expected numbers follow from the
 * fixed rhythm of the helpers.
 */
import type { FilmMarks, SpeakingClip } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { expect, test } from 'vitest';
import { assignEditIds } from '../../source/editIds.ts';
import { mediaClipsOf } from '../playingClips.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { editWords, fixWords } from '../editWords.ts';
import { cleanupStretches } from './cleanupStretches.ts';
import { findRetakes, keptTake, switchTake } from './findRetakes.ts';
import { FIRST_RULES, learnFrom, planCuts } from './planCuts.ts';
import { NO_MARKS, readFilmMarks } from './readFilmMarks.ts';
import { scriptSummary } from './scriptSummary.ts';
import { speakerFiles } from './speakerFiles.ts';
import { selectionStretch } from './selectionStretch.ts';
import { splitSentences } from './splitSentences.ts';
import { wordsPerClip } from './wordsPerClip.ts';

/**
 * One word a second, each 0.8 s long, so a word's place in the text is also its start: the third
 * word plays from 2 to 2.8.
 */
const spoken = (text: string, src = 'a.mp4') => ({
  src,
  engine: 'local',
  words: text.split(' ').map((word, at) => ({ id: `${at}`, text: word, start: at, end: at + 0.8 })),
});
const clip = (key: string, start: number, duration: number, playbackStart = 0, more: Partial<SpeakingClip> = {}) => ({
  key,
  start,
  duration,
  playbackStart,
  track: 0,
  tag: 'video',
  label: key,
  src: 'a.mp4',
  ...more,
});
const shown = (blocks: ReturnType<typeof wordsPerClip>) =>
  blocks.map(
    ({ key, words, para }) =>
      `${para ? '¶' : ''}${key}: ${words.map((one) => (one.cut ? `[${one.text}]` : one.text)).join(' ')}`,
  );

test('words stand in the blocks of the clips that play them', () => {
  // `late` is first in the list and last in the film. `sound` plays the same recording as `first`
  // at the same time, and gets no block of its own.
  const clips = [
    clip('late', 10, 2, 3),
    clip('first', 0, 3),
    clip('b', 3, 2, 0, { src: 'b.mp4' }),
    clip('sound', 0, 3, 0, { tag: 'audio' }),
  ];
  // The agent's cut 2–3 is “three”, just before the point from which `late` plays. The other, 5–7,
  // is “six seven”, which `gone` places at 3 s.
  const marks: FilmMarks = {
    ...NO_MARKS,
    cuts: new Map([['late', [{ from: 2, to: 3, by: 'agent' }]]]),
    gone: [{ ...clip('whole', 3, 0, 5), cuts: [{ from: 5, to: 7, by: 'person' }] }],
  };
  const blocks = wordsPerClip(
    [spoken('one two three four five six seven'), spoken('eins zwei', 'b.mp4')],
    clips,
    marks,
  );
  expect(shown(blocks)).toEqual([
    '¶first: one two three',
    'whole: [six] [seven]',
    '¶b: eins zwei',
    '¶late: [three] four five',
  ]);
  // A cut word has no length in the film: it starts and ends at 10, where the next heard word
  // starts too.
  const [cut] = blocks[3]!.words;
  expect([cut!.start, cut!.end, cut!.cutBy, blocks[3]!.words[1]!.start]).toEqual([10, 10, 'agent', 10]);
});

test('what word edits have left in a film is read from its files, and put back by what the Script selects', () => {
  const film = assignEditIds(`<div data-composition-id="f" data-duration="12">
    <video id="v" src="a.mp4" data-start="0" data-duration="8"></video>
    <video id="w" src="b.mp4" data-start="8" data-duration="4"></video></div>`);
  // Cuts “c d” (2–3.8) and all of `b.mp4`, and silences “f”. The film loses 1.8 + 4 = 5.8 s;
  // silence costs no time.
  const edits = [
    { kind: 'cut', src: 'a.mp4', from: 2, to: 3.8, text: '' },
    { kind: 'cut', src: 'b.mp4', from: 0, to: 4, text: '' },
    { kind: 'mute', src: 'a.mp4', from: 5, to: 5.8, text: '' },
  ] as const;
  const { html } = editWords({ html: film, files: {} }, edits, { by: 'person' });
  const clips = mediaClipsOf(new HtmlDocument(html)).map(({ element, start, duration, from, src }) =>
    clip(element.id, start, duration, from, { vnaId: element.getAttribute('data-vna-id')!, src }),
  );
  const marks = readFilmMarks({ html, files: {} }, clips);
  const blocks = wordsPerClip([spoken('a b c d e f g h'), spoken('x y z', 'b.mp4')], clips, marks);
  // The cut and the mute leave four pieces of `a.mp4`; cut words stand at the head of the piece
  // behind them.
  expect(shown(blocks).map((line) => line.split(': ')[1])).toEqual(['a b', '[c] [d] e', 'f', 'g h', '[x] [y] [z]']);
  expect(blocks.map(({ words }) => words.some(({ silenced }) => silenced))).toEqual([false, false, true, false, false]);
  expect(scriptSummary(blocks, marks.seconds)).toBe('2 cuts, 1 silenced, 5.8 s shorter');

  // Each block selects its own cut or silenced words. Blocks without one give nothing, which
  // leaves three stretches of five blocks.
  const back = blocks.flatMap(
    ({ words }) =>
      selectionStretch(
        words.filter((one) => one.cut || one.silenced),
        false,
      ) ?? [],
  );
  const restored = editWords(
    { html, files: {} },
    back.map(({ kind, stretch }) => ({ ...stretch, kind })),
    { by: 'person', wordsOf: (src) => spoken(src === 'a.mp4' ? 'a b c d e f g h' : 'x y z').words },
  );
  expect([back.map(({ kind }) => kind), restored.html]).toEqual([['restore', 'restore', 'restore'], film]);
});

test('new words stand behind those that they were spoken for, which come back with one edit', () => {
  const film = assignEditIds(`<div data-composition-id="f" data-duration="4">
    <video id="v" src="a.mp4" data-start="0" data-duration="4"></video></div>`);
  // From the start of “b” to the end of “c”: 1.8 s, for which 1.7 s of new sound come in.
  const asked = { src: 'a.mp4', from: 1, to: 2.8 };
  const fixed = fixWords({ html: film, files: {} }, { ...asked, audio: 'new words.mp3', duration: 1.7 });
  const html = 'html' in fixed ? fixed.html : '';
  const clips = mediaClipsOf(new HtmlDocument(html)).map(({ element, start, duration, from, src }) =>
    clip(element.id, start, duration, from, { vnaId: element.getAttribute('data-vna-id')!, src }),
  );
  const marks = readFilmMarks({ html, files: {} }, clips);
  const blocks = wordsPerClip([spoken('a b c d'), spoken('x', 'new words.mp3')], clips, marks);
  // Strips each key but keeps the “¶”. The new word has a block of its own, behind the two that it
  // covers.
  expect(shown(blocks).map((line) => line.replace(/[^¶]*: /, ''))).toEqual(['¶a', '[b] [c]', 'x', 'd']);
  const again = { audio: 'other.mp3', duration: 1 };
  // Both sides of a fix are refused a second one: the words that were covered and the new words
  // themselves.
  for (const once of [asked, { src: 'new words.mp3', from: 0, to: 0.8 }])
    expect(fixWords({ html, files: {} }, { ...once, ...again })).toMatchObject({
      refused: expect.stringContaining('spoken anew'),
    });
  const { kind, stretch } = selectionStretch(blocks[1]!.words, false)!;
  const back = editWords({ html, files: {} }, [{ ...stretch, kind }], { by: 'person' }).html;
  expect(back.replace(/\s+<\/div>/, '</div>')).toBe(film);
});

test('sentences are told apart from their words', () => {
  const tokens = splitSentences('“Hello,” she said... [laughs] .'.split(' ').map((text) => ({ text })));
  // “!” stands for `unheard`. A comma leaves `end` empty, three dots become one sign, and a lone
  // full stop joins the token before it.
  expect(tokens.map(({ text, end, unheard }) => `${text}${end}${unheard ? '!' : ''}`)).toEqual([
    'Hello',
    'she',
    'said…',
    '[laughs].!',
  ]);
});

/**
 * Film time and recording time are the same here unless `more`, which is spread last, says
 * otherwise.
 */
const word = (text: string, index: number, start: number, more: Partial<ScriptWord> = {}): ScriptWord => ({
  id: `${index}`,
  text,
  src: 'a.mp4',
  index,
  start,
  end: start + 0.3,
  source: { start, end: start + 0.3 },
  cut: false,
  silenced: false,
  ...more,
});
/** Words 0.35 s after one another; "_" is a pause of 1.5 s. */
function said(text: string, more: (at: number) => Partial<ScriptWord> = () => ({})): ScriptWord[] {
  let at = 0;
  const words: ScriptWord[] = [];
  for (const one of text.split(' ')) {
    // A pause moves the clock but takes no index, so the words on both sides stay neighbours. The
    // gap is 1.5 + 0.05 = 1.55 s, above the limits for a new line and for a long pause.
    if (one !== '_') words.push(word(one, words.length, at, more(words.length)));
    at = Math.round((at + (one === '_' ? 1.5 : 0.35)) * 1000) / 1000;
  }
  return words;
}

test('a line that was begun again is one group, and another take can be kept', () => {
  const line = 'We went to the _ We went to the _ We went to the sea. _ It rained.';
  // The first eight words are the two broken-off takes of four each, so only the third take is
  // still in the film.
  const words = said(line, (at) => ({ cut: at < 8 }));
  const [group, ...others] = findRetakes(words);
  expect([group!.takes.map((take) => take.map(({ text }) => text).join(' ')), others]).toEqual([
    ['We went to the', 'We went to the', 'We went to the sea.'],
    [],
  ]);
  expect([keptTake(group!), switchTake(group!, 2, () => undefined)]).toEqual([2, null]);
  const { edits, label } = switchTake(group!, 1, () => 'index.html#talk')!;
  expect([label, ...edits.map(({ kind, text, take }) => `${kind} ${text} ${take}`)]).toEqual([
    'Kept take 2 of 3',
    'restore We went to the index.html#talk',
    'cut We went to the sea. index.html#talk',
  ]);
  // No group in either pair: a token that is not heard matches nothing, and two words are fewer
  // than the shortest take.
  expect(findRetakes(said('So [laughs] it is _ So [laughs] it is _ Yes no _ Yes no'))).toEqual([]);
});

test('fillers and long pauses are offered once', () => {
  const words = said('So um, uh we _ went there');
  const all = cleanupStretches(words, new Set());
  expect([all.stretches.map(({ text }) => text), all.fillers, all.pauses]).toEqual([['um, uh', 'pause'], 2, 1]);
  expect(
    cleanupStretches(words, new Set(all.stretches.map(({ src, from, to }) => `${src} ${from} ${to}`))).stretches,
  ).toEqual([]);
});

test.each([
  { why: 'cut words come back', cut: [0, 1, 2], isMuting: false, is: 'restore a b c' },
  { why: 'of some, the others are cut', cut: [1], isMuting: false, is: 'cut a c' },
  { why: 'what is cut cannot be silenced', cut: [0, 1, 2], isMuting: true, is: 'null' },
])('$why', ({ cut, isMuting, is }) => {
  const words = said('a b c', (at) => ({ cut: cut.includes(at) }));
  const other = word('d', 3, 9, { src: 'b.mp4' });
  // “d” is selected too, but a stretch covers one recording only, so no result names it.
  const selected = selectionStretch([...words, other], isMuting);
  expect(selected ? `${selected.kind} ${selected.stretch.text}` : 'null').toBe(is);
});

test('the next cuts are fillers, silences and what was cut by hand before; what is kept is not offered again', () => {
  const transcript = spoken('I say you know um it is you know good um so');
  // From “good” on all is 2 s later: “know” ends at 8.8 and “good” starts at 11, a pause of 2.2 s.
  for (const word of transcript.words.slice(9)) [word.start, word.end] = [word.start + 2, word.end + 2];
  // This is the first “you know”. A phrase of two words needs to be cut only once to be looked for
  // elsewhere.
  const marks: FilmMarks = { ...NO_MARKS, cuts: new Map([['a', [{ from: 2, to: 4, by: 'person' }]]]) };
  const blocks = wordsPerClip([transcript], [clip('a', 0, 2), clip('b', 2, 20, 4)], marks);
  const offered = (rules = FIRST_RULES) => planCuts(blocks, { rules, retakes: [] }).map(({ stretch }) => stretch.text);
  expect(offered()).toEqual(['um', 'you know', 'pause', 'um']);

  const [filler, , pause] = planCuts(blocks, { rules: FIRST_RULES, retakes: [] });
  expect([filler, pause].map((cut) => learnFrom(FIRST_RULES, cut!).told)).toEqual([
    '“um” stays wherever it is said.',
    'Pauses under 2.3 s stay.',
  ]);
  // Keeping “um” takes both of them off the list. The floor learned from the pause, 2.3 s, lies
  // above its 2.2 s and takes off that one.
  expect(offered(learnFrom(FIRST_RULES, filler!).rules)).toEqual(['you know', 'pause']);
  expect(offered(learnFrom(FIRST_RULES, pause!).rules)).toEqual(['um', 'you know', 'um']);
});

test('where each person has a recording of their own, they are read in the order in which they speak', () => {
  const sound = (src: string, playbackStart = 0) => clip(src, 0, 9, playbackStart, { tag: 'audio', src });
  const words = (src: string, ...spoke: [text: string, start: number][]) => ({
    src,
    engine: 'local',
    words: spoke.map(([text, start]) => ({ id: `${start}`, text, start, end: start + 0.8 })),
  });
  const camera = { ...clip('camera', 0, 9, 0, { src: 'c.mp4' }), track: 1 };
  const said = [
    words('anna.wav', ['Hello', 0], ['Ben', 1], ['Really?', 6]),
    words('ben.wav', ['I', 3], ['came', 4]),
    words('c.mp4', ['Hello', 0]),
  ];
  const talk = speakerFiles(wordsPerClip(said, [sound('anna.wav'), sound('ben.wav'), camera], NO_MARKS));
  expect(talk?.files).toEqual(['anna.wav', 'ben.wav']);
  const lines = talk!.blocks.map(
    (block) => `${block.words[0]!.speaker}: ${block.words.map(({ text }) => text).join(' ')}`,
  );
  expect(lines).toEqual(['speaker_0: Hello Ben', 'speaker_1: I came', 'speaker_0: Really?']);
  // Starts at 20, when the other recording, at 0–9, is over: the two no longer run side by side,
  // and the answer is null.
  const later = { ...sound('ben.wav'), start: 20 };
  expect(speakerFiles(wordsPerClip(said, [sound('anna.wav'), later, camera], NO_MARKS))).toBeNull();
});
