import { noteError } from '@vantora/system/reports/noteError.ts';
import { createEventWatch } from './watchEvents.ts';

interface Heard {
  first: () => void;
  /** `isWhole`: neither the sender nor the reader has broken off. */
  over: (isWhole: boolean) => void;
}

/** The same stream, one piece at a time: it can begin well and tell of a failure later. */
export function readAlong(body: ReadableStream<Uint8Array>, { first, over }: Heard): ReadableStream<Uint8Array> {
  const reader = body.getReader();
  const hasFailed = createEventWatch();
  let hasBegun = false;
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const { done, value } = await reader.read().catch((failure: unknown) => {
          over(false);
          throw failure;
        });
        if (done) {
          over(true);
          return controller.close();
        }
        if (!hasBegun) first();
        hasBegun = true;
        if (hasFailed(value)) noteError(new Error('The answer of a model ended in a failure'), 'modelRelay');
        controller.enqueue(value);
      },
      async cancel(reason) {
        over(false);
        await reader.cancel(reason);
      },
    },
    { highWaterMark: 0 },
  );
}
