/*
 * Pins down the wording for a full disk and for images missing from a frame. Each case checks a
 * part of the sentence, so the advice after it may change freely.
 */
import { expect, test } from 'vitest';
import { diskFilledWords, imageMissingSentence } from './failureWords.ts';

// Halfway with 12 GB used, the whole needs 12 × 100 / 50 = 24 GB. At 3% it is too early to reckon,
// and 1 MB written by half-time means that something else filled the disk.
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

// A comma parts two addresses only if a space and a scheme such as `http:` follow. So `a.png,
// b.png` stays one name, and a `data:` address has none to show.
test.each([
  { list: 'http://127.0.0.1/a%20b.png?v=1', how: 'failed to load', says: 'The image "a b.png" could not be loaded' },
  {
    list: 'http://h/a.png, http://h/b.png',
    how: 'failed to load',
    says: 'The image "a.png" and 1 more image could not',
  },
  { list: 'project:/a,%20b.png, project:/c.png', how: 'failed to load', says: 'The image "a, b.png" and 1 more image' },
  { list: 'data:image/png;base64,AA', how: 'did not load in time', says: 'An image did not load in time' },
  { list: 'a.png, b.png', how: 'did not load in time', says: 'The image "a.png, b.png" did not load' },
])('$says', ({ list, how, says }) => {
  expect(imageMissingSentence(`[x] Frame 12 shows ${list}, which ${how}, so the render stopped`)).toContain(says);
});
