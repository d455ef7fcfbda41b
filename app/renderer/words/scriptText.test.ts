/*
 * Checks how words become turns, sections, search results, pauses and copied text, with plain
 * objects and no app running. Most tests share one sentence of seven words by two speakers, with
 * one word cut, so the expected numbers are places in that sentence. `renameSpeaker` returns new
 * names, which are handed on to `turnsOf` to see their effect.
 */
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { expect, test } from 'vitest';
import { copyScript, findWords, otherSpeakers, pauseAfter, renameSpeaker, sectionsOf, turnsOf } from './scriptText.ts';

/**
 * The index is also the id and the starting second, and a word lasts half a second, so neighbours
 * are 0.5 s apart unless `more` says otherwise.
 */
const word = (text: string, index: number, more: Partial<ScriptWord> = {}): ScriptWord => ({
  id: String(index),
  text,
  src: 'talk.mp4',
  index,
  start: index,
  end: index + 0.5,
  source: { start: index, end: index + 0.5 },
  cut: false,
  silenced: false,
  speaker: 'speaker_0',
  ...more,
});
/**
 * Places run from 0 to 6: the first speaker has 0 to 3, the second has 4 to 6.
 */
const said = 'Every morning, at six. Um, at six?'
  .split(' ')
  .map((text, at) => word(text, at, at > 3 ? { speaker: 'speaker_1' } : {}));
// "Um," keeps place 4 and still opens the second turn there, but it is not heard.
said[4]!.cut = true;
const block = { key: 'a', words: said, para: true } as unknown as ScriptBlock;
const none = { names: {}, into: {} };

test('who speaks begins a turn, and one person has one name', () => {
  expect(turnsOf([block], none).map(({ from, speaker }) => [from, speaker?.name])).toEqual([
    [0, 'Speaker 1'],
    [4, 'Speaker 2'],
  ]);
  const named = renameSpeaker(none, { src: 'talk.mp4', label: 'speaker_0', name: ' Ingrid ' }, [
    'speaker_0',
    'speaker_1',
  ])!;
  expect(turnsOf([block], named)[0]!.speaker!.name).toBe('Ingrid');
  // The name matches "Ingrid" whatever its case, so speaker_1 is led to speaker_0. Both then have
  // one label, and seven words are too few to split by length.
  const merged = renameSpeaker(named, { src: 'talk.mp4', label: 'speaker_1', name: 'ingrid' }, [
    'speaker_0',
    'speaker_1',
  ])!;
  expect(turnsOf([block], merged)).toHaveLength(1);
  expect(renameSpeaker(named, { src: 'talk.mp4', label: 'speaker_0', name: 'Ingrid' }, [])).toBeNull();
});

test('a turn can be given to the others of its own recording alone', () => {
  // Both recordings use the label speaker_0, which shows that people are kept apart by recording
  // and not by label alone.
  const other = said.map((one) => ({ ...one, src: 'guest.mp4', speaker: 'speaker_0' }));
  const blocks = [
    { ...block, src: 'talk.mp4', family: 'a' },
    { ...block, src: 'guest.mp4', family: 'b', words: other },
  ];
  const turns = turnsOf(blocks, { ...none, names: { 'guest.mp4': { speaker_0: 'Ann' } } });
  const others = otherSpeakers(turns);
  expect(turns.map((turn) => others.get(turn))).toEqual(['Speaker 2', 'Speaker 1', '']);
});

test('words are found across punctuation, also half typed', () => {
  // "at" must match whole, while "si" need only begin the next word, so both "six." and "six?"
  // fit.
  expect(findWords(said, 'at si')).toEqual([
    [2, 3],
    [5, 6],
  ]);
  expect(findWords(said, ' ')).toEqual([]);
});

test('what is copied is what is heard', () => {
  const turns = turnsOf([block], none);
  expect(copyScript(turns, 'speakers', String)).toBe('Speaker 1: Every morning, at six.\n\nSpeaker 2: at six?');
  // The second time is 5 and not 4, because it comes from the first word that is heard.
  expect(copyScript(turns, 'timestamps', String)).toBe('0  Every morning, at six.\n\n5  at six?');
});

test('a pause is told with what the film has left of it', () => {
  // In the recording the gap is 2.5 - 0.5 = 2 s, in the film 0.9 - 0.5 = 0.4 s.
  const next = word('on', 1, { source: { start: 2.5, end: 3 }, start: 0.9, end: 1.4 });
  expect(pauseAfter(word('go', 0), next)).toEqual({ was: 2, now: 0.4 });
  // From index 0 to 2 a word is missing between them, so the gap is not a silence.
  expect(pauseAfter(word('go', 0), { ...next, index: 2 })).toBeNull();
});

test('a clip that cuts have parted is named once, and one without words not at all', () => {
  const part = (family: string, start: number, words = [word('one', start)]) =>
    ({ key: `${family}${start}`, family, label: family, words, start, end: start + 1 }) as unknown as ScriptBlock;
  // The two parts of "a" hold one word each, so "b" begins at place 2. The quiet clip adds no
  // words and opens no section.
  const blocks = [part('a', 0), part('a', 1), part('quiet', 2, []), part('b', 3)];
  expect(sectionsOf(blocks).map(({ name, from, start, end }) => [name, from, start, end])).toEqual([
    ['a', 0, 0, 2],
    ['b', 2, 3, 4],
  ]);
});
