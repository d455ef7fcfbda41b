/*
 * Gives `studioJson` answers that must all end in a rejection: bodies that do not parse as JSON,
 * and JSON under a failing status, with and without a sentence of its own in `error`.
 */
import { expect, test } from 'vitest';
import { studioJson } from './studioJson.ts';

test.each([
  { status: 504, body: '<html>', says: 'Not added (HTTP 504, timed out): the server answered a web page, not JSON.' },
  { status: 200, body: ' ', says: 'Not added (HTTP 200): the server answered nothing.' },
  { status: 500, body: 'Oh\n no', says: 'Not added (HTTP 500): the server answered "Oh no".' },
  { status: 404, body: '{"error":"not found"}', says: 'not found' },
  { status: 409, body: 'null', says: 'Not added (HTTP 409).' },
])('an answer of $status with "$body" is told as what it is', async ({ body, says, status }) => {
  await expect(studioJson(new Response(body, { status }), 'Not added')).rejects.toThrow(says);
});
