import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { expect, test } from 'vitest';
import { createTranscriptionQueue, type QueueParts } from './transcriptionQueue.ts';

/** Answers what became of each recording, in the order of their ends. */
function openQueue(run: QueueParts['run']) {
  const ended: (string | undefined)[][] = [];
  const queue = createTranscriptionQueue({
    run,
    isHeld: () => false,
    // Success deletes the job before onChange, so a change that finds no job means a good end.
    // Failures are added by onFailure with reason and stage.
    onChange: ({ sha }) => !queue.jobOf({ project: '/film', sha }) && ended.push([sha]),
    onFailure: async ({ sha }, { reason, stage }) => void ended.push([sha, reason, stage]),
    limitMs: 300,
  });
  const add = (sha: string) => queue.add({ project: '/film', src: sha, sha });
  return { ended, queue, add };
}

test('a service that hangs is given up after the limit, and the next recording goes on', async () => {
  const never = new Promise<undefined>(() => {});
  const asked: string[] = [];
  const { add, ended } = openQueue(async ({ sha }, _job, { at, race, signal }) => {
    asked.push(sha);
    if (sha === 'quick') return undefined;
    at('service');
    // Rejects as soon as the limit aborts it, while "deaf" ignores the signal and is left only
    // after the further grace of 5000 ms.
    const untilStopped = () =>
      new Promise<TranscriptFailure>((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)));
    return race(sha === 'deaf' ? never : untilStopped());
  });
  // The second "hung" finds the first still queued and is dropped.
  for (const sha of ['hung', 'hung', 'deaf', 'quick']) add(sha);
  const tooLong = 'Transcription took too long. Try again.';
  await expect.poll(() => ended).toEqual([['hung', tooLong, 'service'], ['deaf', tooLong, 'service'], ['quick']]);
  add('hung'); // refused for good
  expect(asked).toEqual(['hung', 'deaf', 'quick']);
});

test('who stops a job waits until it has ended, and it leaves nothing behind', async () => {
  let isOver = false;
  const { add, ended, queue } = openQueue(async (_order, _job, { signal }) => {
    await new Promise((settle) => signal.addEventListener('abort', settle));
    isOver = true;
    throw new Error('stopped');
  });
  add('one');
  // A job that is still queued would be deleted without running, and isOver would stay false.
  await expect.poll(() => queue.jobOf({ project: '/film', sha: 'one' })?.state).toBe('running');
  await queue.stop((project) => project === '/film');
  // The error thrown after the stop is not recorded, because the job is no longer current by then.
  expect([isOver, ended, queue.jobOf({ project: '/film', sha: 'one' })]).toEqual([true, [], undefined]);
});
