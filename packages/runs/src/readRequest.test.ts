/*
 * Checks both ways readRequestDetails treats bad input: an optional field is dropped or repaired,
 * while a field the request can't do without makes it throw.
 */
import { expect, test } from 'vitest';

import { readRequestDetails } from './readRequest.ts';

test('a request keeps what it knows and drops the rest', () => {
  const details = {
    steers: ['bigger', 7, null],
    inspirationCount: -3,
    shownOn: 'panel',
    brandKit: null,
    fast: 'yes',
    playhead: Number.NaN,
    behind: '../x',
    clientId: 'card-1',
    own: { request: { prompt: 'anything' } },
  };
  // The count is raised from -3 to 0 rather than dropped, and null is a value brandKit may hold.
  expect(readRequestDetails(details)).toEqual({
    steers: ['bigger'],
    inspirationCount: 0,
    brandKit: null,
    clientId: 'card-1',
  });
});

// In the last case one attachment of two survives, and that difference in length is what refuses
// it.
test.each([
  { model: '--help me' },
  { effort: 'heroic' },
  { zibboRequestId: 'seven' },
  { attachments: [{ path: 'a.png', kind: 'image' }, 'b.png'] },
])('%o is refused', (details) => {
  expect(() => readRequestDetails(details)).toThrow(/^(?:Vantora does not know|A file of this request)/);
});

test('an option of the agent does not pass for a model', () => {
  expect(() => readRequestDetails({ model: '--yolo' })).toThrow('does not know this model');
});
