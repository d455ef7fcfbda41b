/*
 * Checks how rows and typed words become one instruction: its text, its target and the numbers of
 * its gestures. The table sends each case's rows through `buildInstruction` with the same words,
 * and a separate test covers a moment of 0.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { expect, test } from 'vitest';
import { buildInstruction } from './buildInstruction.ts';

/**
 * The id doubles as label and selector, so 'a' is expected back as '#a'. `more` replaces whole
 * fields, `target` included.
 */
const pick = (id: string, more: Partial<EditRow> = {}): EditRow => ({
  id,
  label: id,
  instruction: `change ${id}`,
  target: { kind: 'element', selector: `#${id}`, label: id },
  ...more,
});
/**
 * With no instruction of its own, this row gets its line, “Use the file a.png”, from the path.
 */
const file = pick('f', { instruction: '', target: null, file: { path: 'a.png', name: 'a.png', kind: 'image' } });

test.each<{ why: string; rows: EditRow[]; instruction: string; target: unknown; gestures?: unknown[] }>([
  { why: 'words alone', rows: [], instruction: 'smaller', target: null },
  {
    why: 'one pick',
    rows: [pick('a')],
    instruction: 'change a\n\nsmaller',
    target: expect.objectContaining({ selector: '#a' }),
  },
  {
    why: 'a file beside a pick is no second target',
    rows: [pick('a'), file],
    instruction: '1. change a\n2. Use the file a.png\n\nsmaller',
    target: expect.objectContaining({ selector: '#a' }),
    gestures: [1, 2],
  },
  {
    why: 'the note of a pick that says nothing by itself',
    rows: [pick('a', { instruction: '', wordless: true, note: 'in red' })],
    instruction: 'a: in red\n\nsmaller',
    target: expect.objectContaining({ selector: '#a' }),
  },
  {
    why: 'a comment among other lines can still be declined by its number',
    rows: [file, pick('a', { number: 7, comment: { threadId: 't', number: 7 } })],
    instruction: '1. Use the file a.png\n2. change a (comment #7)\n\nsmaller',
    target: expect.objectContaining({ selector: '#a' }),
    gestures: [1, 2],
  },
  {
    why: 'numbers of their own',
    rows: [pick('a', { number: 3 }), pick('b', { number: 5 })],
    instruction: '3. change a\n5. change b\n\nsmaller',
    target: {
      kind: 'elements',
      items: [
        { selector: '#a', label: 'a' },
        { selector: '#b', label: 'b' },
      ],
    },
    gestures: [3, 5],
  },
])('$why', ({ gestures, instruction, rows, target }) => {
  // The blank after “smaller” is there to be trimmed: the expected texts end at the word itself.
  const built = buildInstruction('smaller ', rows);
  expect(built.instruction).toBe(instruction);
  expect(built.target).toEqual(target);
  // Fewer than two rows bring no gestures; the optional chain then gives undefined, just what a
  // case without `gestures` expects.
  expect(built.details.gestures?.map(({ number }) => number)).toEqual(gestures);
});

// 0 is falsy, so a plain truth test on the moment would lose it.
test('the film’s first moment counts as shown', () => {
  expect(buildInstruction('', [pick('a', { moment: 0 })]).details.moment).toBe(0);
});
