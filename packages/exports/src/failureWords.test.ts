import { expect, test } from 'vitest';
import { diskFilledWords, imageMissingSentence } from './failureWords.ts';
import { renameReferences } from './nameMovedFiles.ts';

test.each([
  { why: 'no facts', facts: { progress: 60 }, says: 'The disk filled up while the video was being made.' },
  {
    why: 'halfway',
    facts: { freeAtStart: 12e9, progress: 50 },
    says: 'at 50%. This export needs about 24 GB; 12 GB was',
  },
  { why: 'at once', facts: { freeAtStart: 12e9, progress: 3 }, says: 'The disk filled up. 12 GB was free when' },
  { why: 'by others', facts: { freeAtStart: 12e9, progress: 50, written: 1e6 }, says: 'The disk filled up. 12 GB was' },
])('a disk that filled up, $why', ({ facts, says }) => {
  expect(diskFilledWords(facts)).toContain(says);
});

test.each([
  { list: 'http://127.0.0.1/a%20b.png?v=1', how: 'failed to load', says: 'The image "a b.png" could not be loaded' },
  {
    list: 'http://h/a.png, http://h/b.png',
    how: 'failed to load',
    says: 'The image "a.png" and 1 more image could not',
  },
  { list: 'data:image/png;base64,AA', how: 'did not load in time', says: 'An image did not load in time' },
  { list: 'a.png, b.png', how: 'did not load in time', says: 'The image "a.png, b.png" did not load' },
])('$says', ({ list, how, says }) => {
  expect(imageMissingSentence(`[x] Frame 12 shows ${list}, which ${how}, so the render stopped`)).toContain(says);
});

test('pages name a moved file where it is now, and keep the rest of the address and all other text', () => {
  const page = `<img src='../media/sea%20view.mp4?v=2#t=1'   ><img src="other.png"><a href="https://a.example/sea view.mp4">`;
  expect(renameReferences(page, 'scenes/one.html', { 'media/sea view.mp4': 'media/new place/sea.mp4' })).toBe(
    page.replace('../media/sea%20view.mp4', '../media/new%20place/sea.mp4'),
  );
});

test.each([
  { was: `<img src='a.png'>`, place: "Mum's #2, 100%.png", is: `<img src='Mum%27s %232, 100%25.png'>` },
  { was: '<img src=a.png>', place: 'b c.png', is: '<img src="b c.png">' },
  { was: '<img src="r&amp;d.png?v=1">', place: 'q&amp.png', is: '<img src="q&amp;amp.png?v=1">' },
  { was: '<a href="constructor">', place: 'b.png', is: '<a href="constructor">' },
])('whatever a moved file is called, the page stays whole: $was', ({ was, place, is }) => {
  expect(renameReferences(was, 'index.html', { 'a.png': place, 'r&d.png': place })).toBe(is);
});
