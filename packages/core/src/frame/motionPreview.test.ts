/*
 * Checks which declared motions are read, which are turned down with null, and how the ease is
 * filled in or trimmed.
 */
import { expect, test } from 'vitest';
import { readMotionDeclaration } from './motionPreview.ts';

const motion = { start: 1, duration: 2, from: { x: 0 }, to: { x: '50%' } };

test('a declared motion runs evenly unless it names an ease', () => {
  expect(readMotionDeclaration(JSON.stringify(motion))).toEqual({ ...motion, ease: 'none' });
  expect(readMotionDeclaration(JSON.stringify({ ...motion, ease: ' sine.in ' }))?.ease).toBe('sine.in');
});

test.each([{ start: -1 }, { duration: 0 }, { from: {} }, { to: [1] }, { to: { x: {} } }, { to: { repeat: -1 } }])(
  'a motion with %j is passed over',
  (flaw) => expect(readMotionDeclaration(JSON.stringify({ ...motion, ...flaw }))).toBeNull(),
);

// Null is parsed as an empty text and fails; 'null' does parse, but taking fields out of it
// throws, which ends the same way.
test.each([null, '', '{', 'null'])('%j declares nothing', (text) => expect(readMotionDeclaration(text)).toBeNull());
