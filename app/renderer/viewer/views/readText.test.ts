/*
 * Tests the size limit on streamed text and the splitting of JSON lines into tokens, sound or not.
 */
import { expect, test } from 'vitest';
import { readCapped, tokenizeJsonLine } from './readText.ts';

const streamed = (...lengths: number[]) => {
  // Counts the chunks handed out. With a high water mark of 0 the stream is pulled only when read,
  // so the count shows how far the reader went.
  let pulled = 0;
  const body = new ReadableStream<Uint8Array>(
    {
      pull(to) {
        if (pulled === lengths.length) return to.close();
        to.enqueue(new Uint8Array(lengths[pulled]!));
        pulled += 1;
      },
    },
    { highWaterMark: 0 },
  );
  return { answer: new Response(body), pulled: () => pulled };
};

test('a text of a mebibyte is read, and of a longer one nothing past the limit', async () => {
  expect((await readCapped(streamed(1_048_000, 576).answer))?.length).toBe(1_048_576);
  // The second chunk passes the limit by one byte, so the third must never be pulled.
  const long = streamed(1_048_576, 1, 1000);
  expect([await readCapped(long.answer), long.pulled()]).toEqual([undefined, 2]);
});

test.each([
  ['"a" : 1,', 'key "a"|plain  :|plain  |literal 1|plain ,'],
  ['abc123', 'plain abc|literal 123'],
  [String.raw`"say \"true\""`, String.raw`string "say \"true\""`],
])('%s', (line, parts) => {
  expect(
    tokenizeJsonLine(line)
      .map(({ kind, text }) => `${kind} ${text}`)
      .join('|'),
  ).toBe(parts);
});
