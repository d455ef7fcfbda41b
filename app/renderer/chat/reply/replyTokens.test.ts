/*
 * Pins down how replies are taken apart: blocks of a growing text, paragraphs that show files,
 * follow-up lines, moments of the film, and links to project files. The tables pair an input with
 * its result, and many rows are there for what must be refused.
 */
import { expect, test } from 'vitest';
import { createBlockReader, filesOfBlock, linkedFile, splitFollowUps, splitTimes } from './replyTokens.ts';

test('a reply that is read letter by letter ends as if it had been read whole', () => {
  const reply =
    'Title\n===\n\n1. one\n\n2. two\n   - deep\n\n```\na\n\nb\n```\n\n| a |\n|---|\n| 1 |\n\n> so\n> on\n\nEnd.';
  const read = createBlockReader();
  const steps = Array.from(reply, (_, end) => read(reply.slice(0, end + 1)));
  expect(steps.at(-1)).toEqual(createBlockReader()(reply));
  // The same object, not just an equal one: the finished list was not read again for the last
  // letter.
  expect(steps.at(-1)![1]).toBe(steps.at(-2)![1]);
});

// One web picture or one word beside the files is enough to make it an ordinary paragraph.
test.each([
  ['![a](a.png) [b](b.mp4)', ['a.png', 'b.mp4']],
  ['[Times](times.html)', ['times.html']],
  ['![a](a.png) ![b](https://example.com/b.png)', undefined],
  ['See ![a](a.png)', undefined],
])('the files that “%s” shows', (text, paths) => {
  expect(filesOfBlock(createBlockReader()(text)[0]!, '/film')?.map(({ path }) => path)).toEqual(paths);
});

test('only the last lines are follow-ups', () => {
  expect(splitFollowUps('Next: a\nDone.\nNext: b\n')).toEqual({ answer: 'Next: a\nDone.', followUps: ['b'] });
});

// Refused are times of day, clocks of three parts, seconds above 59 and moments past the end, as
// 1:05 is here.
test.each([
  ['It starts at 0:18.2, then 1:05.', [18.2]],
  ['Ferries leave at 6:40 am and 10:30.', []],
  ['Ratio 16:09:12 and 0:75', []],
  ['(0:04)', [4]],
  ['At 0:04.1: the title. At 0:09: the boat.', [4.1, 9]],
  ['From 0:02.125 on, not 0:03.5 pm', [2.125]],
])('moments of a film of 60 s in “%s”', (text, seconds) => {
  const parts = splitTimes(text, 60);
  expect(parts.flatMap((part) => ('seconds' in part ? [part.seconds] : []))).toEqual(seconds);
});

// The project's own folder is cut off the front; what is still absolute after that, or climbs with
// "..", is no project file.
test.each([
  ['compositions/card.html', 'compositions/card.html'],
  ['/film/assets/a%20b.png', 'assets/a b.png'],
  ['./index.html:12', 'index.html'],
  ['index.html:12:3', 'index.html'],
  ['file:///film/a.png', 'a.png'],
  ['file:///etc/passwd', undefined],
  ['C:/other/a.png', undefined],
  ['../other/secret.txt', undefined],
  ['/etc/passwd', undefined],
  ['javascript:alert(1)', undefined],
  ['//host/x.png', undefined],
  ['https://example.com/a.png', undefined],
])('the project file behind %s', (target, file) => expect(linkedFile(target, '/film')).toBe(file));
