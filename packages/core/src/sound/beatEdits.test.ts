/*
 * Checks edits made by hand over found beats, and their reading and writing as text. `toBe`
 * demands the very same object where nothing changes.
 */
import { expect, test } from 'vitest';
import { addBeatAt, editedBeats, readBeatEdits, removeBeatAt, writeBeatEdits } from './beatEdits.ts';

const found = [1, 2, 3];
const none = { added: [], removed: [] };

test('beats are taken away, put back and set by hand; where there is nothing to do, the record stays the same', () => {
  // 2.01 lies within 0.02 of the beat at 2, and that beat is what gets recorded.
  const without = removeBeatAt(none, found, 2.01);
  expect(editedBeats(found, without)).toEqual([1, 3]);
  expect(removeBeatAt(without, found, 2)).toBe(without);
  expect(removeBeatAt(none, found, 2.5)).toBe(none);
  expect(addBeatAt(without, found, 2)).toEqual(none);
  expect(addBeatAt(none, found, 3.01)).toBe(none);

  // 2.4 is too far from 2 to bring it back, so it is added.
  const moved = addBeatAt(without, found, 2.4);
  expect(editedBeats(found, moved)).toEqual([1, 2.4, 3]);
  expect(removeBeatAt(moved, found, 2.4)).toEqual(without);
});

// An unusable list is read as empty.
test('what a composition says of its beats is read with care', () => {
  const edits = { added: [2.4], removed: [2] };
  expect(readBeatEdits(writeBeatEdits(edits))).toEqual(edits);
  expect(writeBeatEdits(none)).toBeNull();
  for (const text of [null, 'no JSON', '[]', '{"added":["x"],"removed":7}']) expect(readBeatEdits(text)).toEqual(none);
});
