/*
 * Runs a queue with a single place and notes the order in which callers get in.
 */
import { expect, test } from 'vitest';
import { createCaptureQueue } from './captureQueue.ts';

test('who is first passes the others; who leaves the line takes no place; a spare place is given up at once', async () => {
  const queue = createCaptureQueue(1);
  const came: string[] = [];
  const enter = (name: string, options = {}) =>
    queue.enter(options).then((place) => {
      came.push(name);
      return place;
    });
  const open = await enter('open');
  const left = new AbortController();
  const gone = enter('gone', { signal: left.signal });
  const waits = enter('waits');
  const person = enter('person', { first: true });
  left.abort(new Error('moved on'));
  await expect(gone).rejects.toThrow('moved on');
  open.leave();
  // Leaving twice must free one place only, or "waits" would get in beside "person".
  open.leave();
  // "waits" already stands in line, so `spare` calls `leave` at once.
  (await person).spare((await person).leave);
  await waits;
  expect(came).toEqual(['open', 'person', 'waits']);
});
